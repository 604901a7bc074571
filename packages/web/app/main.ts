/*
 * Starts the page: the stores come first, then what was saved is restored, then the router is
 * built and the application mounted.
 */
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { attempt } from '#common/attempt'
import { restoreApiDomains } from '#http/domainUpdates'
import { connectStore, followSavedTheme, kit } from '#web/base'
import App from './App.vue'
import { compose } from './composition'
import { restoreSession } from './restoreSession'
import { createPageRouter } from './router'
import { showLanguage } from './showLanguage'

async function start() {
  const app = createApp(App).use(createPinia())
  connectStore()
  // The three run side by side, and the router waits for them all, so its first route meets the
  // restored session.
  await Promise.all([restoreSession(), restoreApiDomains(), attempt('读取语言', showLanguage)])
  const router = createPageRouter()
  compose(router)
  app.use(kit).use(router)
  followSavedTheme()
  app.mount('#app')
}

void start()
