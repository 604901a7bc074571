import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { connectStore, followSavedTheme, kit } from '#web/base'
import App from './App.vue'
import { compose } from './composition'
import { restoreSession } from './restoreSession'
import { createPageRouter } from './router'

async function start() {
  const app = createApp(App).use(createPinia())
  connectStore()
  await restoreSession()
  const router = createPageRouter()
  compose(router)
  app.use(kit).use(router)
  followSavedTheme()
  app.mount('#app')
}

void start()
