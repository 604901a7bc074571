import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { clientSession } from '#common/clientSession'
import { connectStore, followSavedTheme, kit } from '#web/base'
import App from './App.vue'
import { compose } from './composition'
import { createPageRouter } from './router'

async function start() {
  await clientSession.restore()
  const app = createApp(App).use(createPinia())
  connectStore()
  const router = createPageRouter()
  compose(router)
  app.use(kit).use(router)
  followSavedTheme()
  app.mount('#app')
}

void start()
