import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import WebContainer from '#web/shared/web-container/WebContainer.vue'
import CommonNav from './CommonNav.vue'

it('keeps an application as it was opened, unless its sign-on had been refused', async () => {
  const pinia = createPinia()
  setActivePinia(pinia)
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:any(.*)', component: { render: () => null } }],
  })
  const page = mount(CommonNav, { global: { plugins: [pinia, router], stubs: { WebContainer: true } } })
  const signed = (token: number) => `https://portal.example/login/pc/forward?vltTempToken=${token}`
  for (const [url, shown] of [
    ['https://apps.example/a', 'https://apps.example/a'],
    [signed(1), signed(1)],
    [signed(2), signed(1)],
  ]) {
    await router.push({ path: '/main/commonNav/a', query: { url, serviceCode: 'a', tenantId: 'home' } })
    await flushPromises()
    expect(page.findAllComponents(WebContainer).map(host => host.props('src'))).toEqual([shown])
  }
  page.unmount()
})
