/*
 * Shows the sample page with store, router and kit. The globals that the page expects are filled
 * in first, and mounting waits until the router has arrived.
 */
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { connectStore, kit } from '#web/base'
import SamplePage from '#web/base/sample/SamplePage.vue'

// The page opens in any browser: nobody answers its window buttons there.
const messaging = { on() {}, removeListener() {} }
// Only where there is no `korvane` yet; an existing one stays untouched, and so does `renderer`.
if (!globalThis.korvane) {
  Object.assign(globalThis, {
    korvane: { invoke: async () => false, messaging },
    renderer: { cmdAsync() {}, subscribeEvent() {}, unSubscribeEvent() {} },
  })
}
document.addEventListener('keydown', event => $eventbus.$emit('dialogOnKeyDown', event.keyCode))

const router = createRouter({
  history: createMemoryHistory(),
  routes: [{ path: '/main/im', component: SamplePage }],
})
// A memory router does not read the address bar, so the route has to be entered by hand.
await router.push('/main/im')
const app = createApp(SamplePage).use(createPinia()).use(router).use(kit)
connectStore()
app.mount('#app')
