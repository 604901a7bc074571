/*
 * Mounts the task page over a memory router and reads the address that it gives to a stubbed web
 * container. One mounted page lives through three routes in turn, so each check builds on the
 * navigation before it: the task list itself, a reload event behind a partner's page, and then an
 * address of another host.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { setCache } from '#im/cache/cache'
import { useCommonStore } from '#web/base'
import WebContainer from '#web/shared/web-container/WebContainer.vue'
import CustomTask from './CustomTask.vue'

it('gives the tokens to the task list alone, also when it loads anew behind another page', async () => {
  const pinia = createPinia()
  setActivePinia(pinia)
  vuexBridge.connect({ ...emptyStore, userInfo: { member_id: '1001', qz_id: 'q1' } })
  setCache({ getAccessToken: () => 'secret' } as never)
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:any(.*)', component: { render: () => null } }],
  })
  // The first route opens this very address and gets the token; the last route opens another one
  // and must not.
  useCommonStore().update_task_url('https://tasks.example/list?a=1#/home')
  await router.push({
    path: '/main/custom',
    query: { url: 'https://tasks.example/list?a=1#/home', messageTaskId: '7' },
  })
  const page = mount(CustomTask, { global: { plugins: [pinia, router], stubs: { WebContainer: true } } })
  const address = () => String(page.findComponent(WebContainer).props('src'))
  // The parameters have to land between `?a=1` and `#/home`: whatever follows the `#` is fragment,
  // not query.
  expect(address()).toMatch(
    /^https:\/\/tasks.example\/list\?a=1&access_token=secret.*target=pc.*&messageTaskId=7#\/home$/,
  )

  // The current query now names the partner, yet the reload must rebuild the earlier address,
  // `messageTaskId=7` included.
  await router.push({ path: '/main/commonNav/partner', query: { url: 'https://partner.example/' } })
  $eventbus.$emit('reloadWebContent')
  await flushPromises()
  expect(address()).toMatch(/^https:\/\/tasks.example\/.*qz_id=q1.*messageTaskId=7/)

  await router.push({ path: '/main/custom', query: { url: 'https://elsewhere.example/' } })
  await flushPromises()
  expect(address()).toMatch(/^https:\/\/elsewhere.example\/\?qz_id=q1/)
  expect(address()).not.toContain('secret')
  page.unmount()
})
