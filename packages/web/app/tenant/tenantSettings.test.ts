/*
 * Checks where a tenant's settings end up and how the client follows a tenant whose data moves.
 * Spies stand in for the service calls, and each test sets their answers, while stores, cache and
 * storage are emptied or made anew before each test. The first tests call `loadTenantSettings`
 * directly. The group at the end mounts `TenantDrift` over an open database and drives it by bus
 * events and the online flag.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { storage, storedValues } from '#common/storage'
import { fakeShell } from '#common/testing/fakeShell'
import { ServiceError, serviceApi } from '#http'
import { getDomainByTenantId } from '#http/domains'
import type { TenantSetting } from '#http/todoCenter'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, useCommonStore, useUserStore } from '#web/base'
import TenantDrift from './TenantDrift.vue'
import { loadTenantSettings } from './tenantSettings'

/**
 * Handed out as a resolved value and not as a rejection, because the callers tell failures apart
 * with `isError`.
 */
const failure = new ServiceError({ code: 'ERR_NETWORK', message: '网络异常' })
const askSettings = vi.spyOn(serviceApi.todoCenter, 'getTenantSetting')
const askBanners = vi.spyOn(serviceApi.common, 'getPcLoginBanners')
const askGroupCode = vi.spyOn(serviceApi.common, 'getTenantGroupCode')
let cache: ReturnType<typeof createTestCache>['cache']

beforeEach(() => {
  storage.clear()
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', tenant_id: 'home' } })
  cache = createTestCache().cache
  // Each completed load also asks for the banners and the group code, so both need an answer even
  // in tests that do not look at them.
  askBanners.mockResolvedValue({})
  askGroupCode.mockResolvedValue('G')
})

/**
 * What holds when the tenant says nothing; a row of the table below names only what differs from
 * it.
 */
const defaults = {
  todoModule: 1,
  aiEnhance: false,
  superGroup: false,
  xtbg: 1,
  superEntrance: false,
  advancedSpeech: 0,
  securityInspection: 0,
}

it.each<[TenantSetting | ServiceError, object, isPrivate?: boolean]>([
  [failure, {}],
  [{ funcSetting: { superGroup: true } }, { aiEnhance: true, superGroup: true }],
  [{ funcSetting: { aiEnhance: true }, todoSetting: { todoModule: 0 } }, { aiEnhance: true }],
  [{ funcSetting: { xtbg: 0, superEntrance: true } }, { superEntrance: true }],
  [{ funcSetting: { xtbg: 0 }, todoSetting: { todoModule: 2 } }, { xtbg: 0, todoModule: 2 }, true],
])('takes the tenant’s switches into the settings: %o', async (reply, expected, isPrivate = false) => {
  askSettings.mockResolvedValue(reply)
  await loadTenantSettings(isPrivate)
  expect(useUserStore().userSetting).toMatchObject({ ...defaults, ...expected })
  expect(cache.getTodoManager().todoStyle).toBe(useUserStore().userSetting.todoModule)
})

it('keeps what else belongs to the tenant: the time for recalls, the login page, the group of tenants', async () => {
  const logoBanner = { icon: 'i', title: '{}' }
  askSettings.mockResolvedValue({ msgRecallTime: 120, contactSetting: { avatarColorMode: 2 } })
  // The custom login banner is switched on but its list is empty, so only the logo may be stored.
  askBanners.mockResolvedValue({ isPcLoginAdCustom: 1, loginBanner: [], isPcLogoCustom: 1, logoBanner })
  await loadTenantSettings()
  // The load resolves before the banner and the group code have come, so their answers are let
  // through first.
  await flushPromises()
  // The service's 120 seconds are kept as 120,000 milliseconds.
  expect(cache.getConfig().REVOKE.INTERVAL).toEqual({ home: 120_000 })
  expect(useCommonStore().themeAvatar).toBe(2)
  expect(storedValues.loginBanner()).toEqual({ logoBanner })
  expect(useUserStore().userInfo).toEqual({ member_id: '1001', tenant_id: 'home', groupCode: 'G' })

  askSettings.mockResolvedValue({})
  askBanners.mockResolvedValue(failure)
  askGroupCode.mockResolvedValue(failure)
  await loadTenantSettings()
  await flushPromises()
  // Settings without a recall time leave the tenant's earlier one alone, whereas the failed banner
  // and group code are emptied.
  expect(cache.getConfig().REVOKE.INTERVAL).toEqual({ home: 120_000 })
  expect([storedValues.loginBanner(), useUserStore().userInfo.groupCode]).toEqual([{}, ''])
})

it('asks again for settings that did not come, and then for the secretaries that they allow', async () => {
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', tenant_id: 'busy' } })
  const askSecretaries = vi.spyOn(serviceApi.contacts, 'getAgents').mockResolvedValue(failure)
  // The first answer fails, so the load resolves with the defaults; the second, with
  // `superEntrance`, comes from the repeated request.
  askSettings.mockResolvedValueOnce(failure).mockResolvedValue({ funcSetting: { superEntrance: true } })
  await loadTenantSettings()
  await vi.waitFor(() => expect(askSecretaries).toHaveBeenCalledOnce())
  expect(useUserStore().userSetting.superEntrance).toBe(true)
})

it('drops the answer for a tenant that the user has left', async () => {
  let answer = (_reply: TenantSetting) => {}
  // The answer is held back so that the tenant can change between request and reply.
  askSettings.mockReturnValueOnce(new Promise(done => (answer = done)))
  const loading = loadTenantSettings()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', tenant_id: 'other' } })
  answer({ msgRecallTime: 5 })
  await loading
  // Neither tenant has got an interval: the late 5 seconds were dropped before anything was
  // written.
  expect(cache.getConfig().REVOKE.INTERVAL).toEqual({})
})

describe('a tenant whose data moves', () => {
  let file: ReturnType<typeof openDatabase>
  let view: ReturnType<typeof mount>

  beforeEach(async () => {
    file = openDatabase()
    connectDatabase(file.host)
    const shell = fakeShell({ 'korvane.setContext': () => {} })
    Object.assign(shell.korvane.context, { getApiDomains: async () => ({}) })
    Object.assign(shell.korvane, { dataSync: { send: async () => {} } })
    Object.assign(globalThis, shell)
    for (const keyword of ['todoTs', 'theme']) await file.DBManager.manager.saveCache({ keyword, value: 5 })
    const { manager } = file.DBManager
    await manager.insert({ tableName: 'todoMessage', data: [{ primaryId: 'todo' }] })
    await manager.insert({ tableName: 'notifyMessage', data: [{ id: 'notice' }] })
    view = mount(TenantDrift)
    // Forgets all calls up to here, those of earlier tests too, so that the counts below start
    // from zero.
    askSettings.mockClear()
  })
  afterEach(() => {
    view.unmount()
    file.close()
  })

  // The notice names another address than the service does, which shows whether it is merely a cue
  // to ask or is itself believed.
  const notice = (type: string) =>
    $eventbus.$emit('cleanLocalData', {
      from: 'service',
      attributes: { type, driftTenantsUrls: { home: 'https://bad.example' } },
    })
  const left = () =>
    file
      .rows(
        `SELECT keyword AS left FROM cache WHERE keyword <> 'dbVersion'
         UNION ALL SELECT primaryId FROM todoMessage UNION ALL SELECT id FROM notifyMessage`,
      )
      .map(row => (row as { left: string }).left)

  it('is followed to where the service says, and its work items are fetched anew', async () => {
    const url = 'https://new.example'
    askSettings.mockResolvedValue({ driftTenantsUrls: { home: url } })
    notice('tenantDrift')
    // The tables are cleared without anyone awaiting it, so the rows are polled.
    await vi.waitFor(() => expect(left()).toEqual(['theme']))
    expect(getDomainByTenantId('home')).toBe(url)
  })

  it('is asked about only when the service says that something has moved', () => {
    notice('other')
    expect(askSettings).not.toHaveBeenCalled()
  })

  it('is asked about when the connection comes back', async () => {
    askSettings.mockResolvedValue({ driftTenantsUrls: {} })
    // Only the step from false to true is a return of the connection; the second true repeats the
    // state and must not ask again.
    for (const isOnLine of [false, true, true]) {
      useCommonStore().update_on_line(isOnLine)
      await flushPromises()
    }
    expect(askSettings).toHaveBeenCalledOnce()
    // An empty list of addresses means that nothing has moved, so all four entries stay.
    expect(left()).toHaveLength(4)
  })
})
