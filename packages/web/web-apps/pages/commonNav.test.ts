import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import WebContainer from '#web/shared/web-container/WebContainer.vue'
import CommonNav from './CommonNav.vue'

/** What opens applications there, and the addresses of all that are kept. */
function mountPage(stubs: Record<string, unknown> = { WebContainer: true }) {
  const pinia = createPinia()
  setActivePinia(pinia)
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:any(.*)', component: { render: () => null } }],
  })
  const page = mount(CommonNav, { global: { plugins: [pinia, router], stubs: stubs as never } })
  async function open(query: { url: string; serviceCode: string; tenantId: string; originUrl?: string }) {
    await router.push({ path: `/main/commonNav/${query.serviceCode}`, query })
    await flushPromises()
  }
  return { page, open, addresses: () => page.findAllComponents(WebContainer).map(host => host.props('src')) }
}

it('keeps an application as it was opened, unless its sign-on had been refused', async () => {
  const { page, open, addresses } = mountPage()
  const signed = (token: number) => `https://portal.example/login/pc/forward?vltTempToken=${token}`
  for (const [url = '', shown] of [
    ['https://apps.example/a', 'https://apps.example/a'],
    [signed(1), signed(1)],
    [signed(2), signed(1)],
  ]) {
    await open({ url, serviceCode: 'a', tenantId: 'home' })
    expect(addresses()).toEqual([shown])
  }
  page.unmount()
})

it('shows no application that is signed on for another company', async () => {
  const { page, open, addresses } = mountPage()
  async function workFor(tenant_id: string) {
    vuexBridge.connect({ ...emptyStore, userInfo: { tenant_id } })
    $eventbus.$emit('reloadWebContent')
    await flushPromises()
  }
  const inCompany = (serviceCode: string, tenantId: string, visit: number) =>
    open({
      url: `https://apps.example/${serviceCode}?visit=${visit}`,
      serviceCode,
      tenantId,
      originUrl: `https://apps.example/${serviceCode}`,
    })

  vuexBridge.connect({ ...emptyStore, userInfo: { tenant_id: 'home' } })
  await inCompany('a', 'home', 1)
  await workFor('other')
  expect(addresses()).toEqual(['https://apps.example/a'])
  await inCompany('b', 'other', 2)
  await workFor('home')
  await inCompany('a', 'home', 3)
  expect(addresses()).toEqual(['https://apps.example/b', 'https://apps.example/a?visit=3'])
  page.unmount()
})

it('shows an application in the language of now, also one that was out of sight when it changed', async () => {
  const loaded: string[] = []
  const host = {
    template: '<i />',
    props: ['src'],
    methods: { loadURL: (url: string) => void loaded.push(url) },
  }
  const { page, open } = mountPage({ WebContainer: host })
  const speak = (alias: string) =>
    vuexBridge.connect({ ...emptyStore, userInfo: { tenant_id: 'home' }, language: { alias } as never })
  const visit = (serviceCode: string) => {
    const originUrl = `https://apps.example/${serviceCode}`
    return open({ url: `${originUrl}?signed`, serviceCode, tenantId: 'home', originUrl })
  }
  speak('zh_CN')
  await visit('a')
  await visit('b')
  speak('en_US')
  $eventbus.$emit('reloadWebContent')
  await flushPromises()
  for (const serviceCode of ['a', 'b', 'a']) await visit(serviceCode)
  expect(loaded).toEqual(['https://apps.example/b', 'https://apps.example/a'])
  page.unmount()
})
