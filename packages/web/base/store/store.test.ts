// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { computed } from 'vue'
import { vuexBridge } from '#common/vuexBridge'
import { fakeShell } from '#common/testing/fakeShell'
import { serviceApi } from '#http'
import * as callbacks from '#http/callbacks/index'
import { connectService, startRecorder } from '#http/testing/recorder'
import { connectStore, useCommonStore, useRecentUseStore, useTenantStore, useUserStore } from './index'

beforeEach(() => setActivePinia(createPinia()))
// Each test gets new stores from its own Pinia, but the bridge is one object for the whole module.
// Connecting it with nothing keeps the next test from reading through getters that still hold this
// test's stores.
afterEach(() => {
  vuexBridge.connect()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

it('lets plain modules read and change the store, and screens follow', () => {
  connectStore()
  // The getter for `language` in `connectStore` reads the store anew at each access, so this
  // computed depends on the language through the bridge. A value copied at connection would leave
  // it at '消息'.
  const shown = computed(() => vuexBridge.getLang('消息'))
  expect(shown.value).toBe('消息')
  useCommonStore().update_language({ id: 'en', 消息: 'Messages' })
  expect(shown.value).toBe('Messages')

  vuexBridge.getCommit('UPDATE_USERINFO', { userInfo: { member_id: '7', tenant_id: 'home' } })
  vuexBridge.getCommit('UPDATE_RECENT_USE', { home: [{ id: 'a' }], other: [{ id: 'b' }] })
  // Lists are merged by tenant: this call empties `other` and must leave `home` as it was. The
  // user's tenant is `home`, so `recentUseList` still gives its one entry.
  vuexBridge.getCommit('UPDATE_RECENT_USE', { other: [] })
  expect(useRecentUseStore().recentUseList).toEqual([{ id: 'a' }])
})

it('knows the tenant of a space, and of the current one without a space', () => {
  const tenant = useTenantStore()
  useUserStore().update_userinfo({ userInfo: { tenant_id: 'home' } })
  tenant.update_tenantinfo({ 12: 'other' })
  // The number 12 finds the key '12'. Space 13 is not in the record and gives '', not the current
  // tenant, which answers only when no space is named.
  expect([tenant.getTenantId(), tenant.getTenantId(12), tenant.getTenantId('13')]).toEqual([
    'home',
    'other',
    '',
  ])
})

it('collects what is known of a transfer until it ends', () => {
  const common = useCommonStore()
  common.update_file_transfer({ id: 'a', state: 'downloading', percent: 1 })
  common.update_file_transfer({ id: 'a', percent: 2 })
  common.update_file_transfer({ id: 'b', state: 'fail' })
  common.update_file_transfer({ id: 'absent' })
  // The second update named no state, so 'downloading' must have stayed from the first, and
  // `percent` is the later 2.
  expect(common.fileTransfer.a).toEqual({ id: 'a', state: 'downloading', percent: 2 })
  common.clear_transfer_task('fail')
  common.update_file_transfer({ id: 'a' })
  expect(common.fileTransfer).toEqual({})
})

it('asks again for a menu that the service refused', async () => {
  const service = await startRecorder(() => ({ status: 503 }))
  connectService(service.url)
  const tenant = useTenantStore()
  // This resolves with a fallback menu in spite of the 503. The retry is started but not awaited,
  // hence the polling below.
  await tenant.redirectNavRoute()
  service.answer = () => ({ body: { code: 0, data: { tenant: [{ serviceCode: 'app1', name: '报表' }] } } })
  await vi.waitFor(() => expect(tenant.navMenu.tenantMenuList).toMatchObject([{ name: '报表' }]), 3000)
  await service.stop()
})

it('keeps what is newer than an answer that comes late', async () => {
  useUserStore().update_userinfo({ userInfo: { member_id: '7', qz_id: 'q' } })
  const tenant = useTenantStore()
  // The tenant entry is needed, because `loadMenus` takes a reply without any for no menu. The
  // personal name tells the two replies apart.
  const personal = (name: string) => ({
    tenant: [{ serviceCode: 'a' }],
    personal: [{ serviceCode: name, name }],
  })
  let answer = (_reply: object) => {}
  const late = () => new Promise<never>(done => (answer = done as never))
  const ask = vi.spyOn(serviceApi.navigation, 'getMenuItems').mockImplementationOnce(late)
  // The call runs as far as the request before it returns, so `answer` already settles this first
  // load when the second one begins.
  const first = tenant.redirectNavRoute()
  ask.mockResolvedValue(personal('new') as never)
  await tenant.redirectNavRoute()
  answer(personal('old'))
  await first
  // `showKnownMenus` returns what is in storage, whatever is on show. The key is the same for both
  // loads, so 'new' proves that the late reply was not stored over it.
  tenant.updateNavmenu({ navMenu: { tenantMenuList: [], personalMenuList: [], sysMenuList: [] } })
  expect(tenant.showKnownMenus()?.personalMenuList).toMatchObject([{ name: 'new' }])

  let enabled = false
  vi.stubGlobal('korvane', fakeShell({ 'widget.getConfig': () => [{ id: 'w', url: '', enabled }] }).korvane)
  vi.spyOn(callbacks, 'getWidgetTemplates').mockImplementation(late)
  const loaded = tenant.getWidgetTemplates()
  // The choice changes while the templates are still awaited. `getWidgetTemplates` asks the shell
  // only after they have come and so sees true; asked first, the shell would have said false.
  enabled = true
  answer([{ id: 'w', url: 'http://w' }])
  expect(await loaded).toMatchObject([{ id: 'w', enabled: true }])
})

it('loads the menu, and has one of its own when the service has none', async () => {
  const service = await startRecorder(() => ({
    body: {
      code: 0,
      data: {
        tenant: [{ serviceCode: 'app1', name: '报表' }],
        personal: null,
        sys: [{ serviceCode: -6, icon: 'x' }],
      },
    },
  }))
  connectService(service.url)
  const tenant = useTenantStore()
  // `personal: null` becomes an empty list, and the code -6 is turned into text before
  // `asSystemEntry` replaces the icon 'x'.
  expect(await tenant.redirectNavRoute()).toMatchObject({
    tenantMenuList: [{ name: '报表', routePath: '/main/commonNav' }],
    personalMenuList: [],
    sysMenuList: [{ icon: 'icon-nav-transfer', isCustomSelectedIcon: true }],
  })

  // No member is signed in, so `menuKey` gives undefined and the menu loaded above was never
  // stored. The loads from here on therefore fall back to `builtinMenus`, not to '报表'.
  service.answer = () => ({ status: 500 })
  await tenant.redirectNavRoute()
  service.answer = () => ({ body: '' })
  expect((await tenant.redirectNavRoute()).tenantMenuList[0]).toMatchObject({ name: '消息' })
  // A proper reply with an empty tenant list counts as no menu too.
  service.answer = () => ({ body: { code: 0, data: { tenant: [], personal: [], sys: [] } } })
  const { tenantMenuList } = await tenant.redirectNavRoute()
  expect(tenantMenuList[0]).toMatchObject({ name: '消息', routePath: '/main/im' })
  expect(tenant.navMenu.sysMenuList.map(({ routePath }) => routePath)).toEqual([
    '/main/collection',
    undefined,
  ])
  await service.stop()
})
