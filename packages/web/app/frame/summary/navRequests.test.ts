/*
 * Checks how the navigation reacts to requests from elsewhere: a change of language, a screen that
 * wants another entry, and news about applications. `start` puts `useNavRequests` into a small
 * component on the real page routes, so its listeners go when the component is unmounted. The
 * tests then send bus events and look at the route, the `choose` callback or the flag.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { createMemoryHistory } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import type { NavMenuItem } from '#common/navMenu'
import { serviceApi } from '#http'
import * as applications from '#http/callbacks/applications'
import { connectStore, useUserStore } from '#web/base'
import { createPageRouter } from '../../router'
import { useNewApplications } from './badges'
import { useNavRequests } from './navRequests'

enableAutoUnmount(afterEach)
beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001' } })
})

const entry = (serviceCode: string, link = ''): NavMenuItem => ({ serviceCode, name: '', link })

async function start(path: string, shown: NavMenuItem[] = []) {
  const choose = vi.fn()
  const router = createPageRouter(createMemoryHistory())
  await router.push(path)
  mount({
    setup() {
      useNavRequests(router, { shown: () => shown, choose })
      return () => null
    },
  })
  return { router, choose }
}

// A page stays when its service is still offered or when it names none. Service -3 and the
// contacts are missing from the new list, so its first entry opens. The assistant is still
// offered, but its link has gone from zh to en, so it is opened again.
it.each([
  ['/main/library?serviceCode=xt_xwk_pc', '/main/library?serviceCode=xt_xwk_pc'],
  // links inside a page name no service
  ['/main/library?fids=1', '/main/library?fids=1'],
  ['/main/webSide?serviceCode=-3', '/main/schedule?serviceCode=XTRICHENG000000000'],
  ['/main/contacts/daily', '/main/schedule?serviceCode=XTRICHENG000000000'],
  ['/main/aiAgent?serviceCode=-9&link=zh', '/main/aiAgent?serviceCode=-9&link=en'],
])('leads %s to %s when the service names its entries in another language', async (from, to) => {
  // The order matters: the schedule comes first and is therefore where withdrawn pages lead.
  const tenant = [entry('XTRICHENG000000000'), entry('xt_xwk_pc'), entry('-9', 'en')]
  vi.spyOn(serviceApi.navigation, 'getMenuItems').mockResolvedValue({ tenant })
  const { router } = await start(from)
  $eventbus.$emit('changeLanguages')
  // the page behind the new route is loaded first
  await vi.waitFor(() => expect(router.currentRoute.value.fullPath).toBe(to), 10_000)
})

it('chooses an entry for other screens when the user can see it', async () => {
  const contacts = entry('XTTONGXUNLU0000000')
  const { choose } = await start('/main/schedule', [contacts])
  $eventbus.$emit('switchLeftNav', 'APPLICATION')
  // The applications are not among the shown entries, so the request has no effect.
  expect(choose).not.toHaveBeenCalled()
  $eventbus.$emit('switchLeftNav', 'CONTACTS')
  expect(choose).toHaveBeenCalledWith(contacts)
})

it('marks new applications by what was asked last', async () => {
  let answer = (_version: { hasNew: boolean }) => {}
  // The reply stays open until the test calls `answer`, which lets the event overtake it.
  vi.spyOn(applications, 'getTenantVersion').mockReturnValue(new Promise(done => (answer = done as never)))
  // There is no component here, so an effect scope takes its place.
  const isNew = effectScope().run(useNewApplications)!
  // Lets the question go out before the event. Asked afterwards, its reply would be the newest and
  // would set the mark.
  await flushPromises()
  $eventbus.$emit('refreshIsShowRedPoint', false)
  answer({ hasNew: true })
  await flushPromises()
  expect(isNew.value).toBe(false)
})
