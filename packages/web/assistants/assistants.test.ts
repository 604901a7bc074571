/*
 * Checks how the lists of secretaries and copilot assistants follow the service, the pushes and a
 * change of tenant, and how often they are asked for. The service calls are spied on, while the
 * stores, the cache and the secretaries' database are real and made anew for the tests. The
 * modules under test keep state of their own between tests, such as the last request and the
 * permission, so some tests enter a tenant of their own or insist with `force`.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { FakeClock } from '#common/testing/fakeClock'
import { ServiceError, serviceApi } from '#http'
import { createTestCache } from '#im/cache/testing/testCache'
import type { Push } from '#im/client'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, useUserStore } from '#web/base'
import { getCopilotPermission, processCopilotData, removeAssistant, showKnownAssistants } from './copilot'
import { refreshSecretaryList, showStoredSecretaries } from './secretaries'
import { createTenantCheck } from './tenantCheck'

/**
 * Service calls answer with an error instead of throwing it, so the spies resolve with this.
 */
const failure = new ServiceError({ code: 'ERR_NETWORK', message: '网络异常' })
let cache: ReturnType<typeof createTestCache>['cache']

function enter(tenant_id: string) {
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', tenant_id, qz_id: 'q', qz_name: '星河' } })
}

beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  enter('home')
  cache = createTestCache().cache
})

it('refreshes a list once in 20 minutes for each tenant, and sooner, but less and less often, when it did not come', async () => {
  const clock = new FakeClock()
  const asked: string[] = []
  let list: string[] | undefined = []
  const { check, stop } = createTenantCheck(
    '刷新',
    async () => {
      // `start` is declared further down, which works because the first refresh runs only after it
      // is set.
      asked.push(`${useUserStore().userInfo.tenant_id} ${(clock.now() - start) / 60_000}`)
      return list
    },
    clock,
  )
  const start = clock.now()
  await check()
  clock.advance(5 * 60_000)
  enter('other')
  await check()
  // Asks nothing, as the list of "other" is good until minute 25. There is one timer for all
  // tenants, so the check for "home" that follows moves it to minute 20, when that list gets old.
  await check()
  enter('home')
  await check()
  // Goes from minute 5 to 41 in one step and still meets both 20 and 40, because a check plans the
  // next one before it waits for its answer.
  clock.advance(36 * 60_000)
  expect(asked).toEqual(['home 0', 'other 5', 'home 20', 'home 40'])

  // Nothing means that the list did not come; the empty array before counted as an answer.
  list = undefined
  enter('third')
  await check()
  for (let minute = 41; minute < 48; minute++) {
    clock.advance(60_000)
    // The shorter pause is planned only once the failure has arrived, so promises must run between
    // the minutes. The pauses double: asked at 41, then at 42, 44 and 48.
    await flushPromises()
  }
  clock.advance(8 * 60_000)
  // The request of minute 56 is still unanswered when `stop` is called. Its failure arrives
  // afterwards and must not plan another one, even within the next hour.
  const stopped = flushPromises()
  stop()
  await stopped
  clock.advance(60 * 60_000)
  expect(asked.slice(4)).toEqual(['third 41', 'third 42', 'third 44', 'third 48', 'third 56'])
})

describe('secretaries', () => {
  const agent = (staffId: string, isPermission: boolean) => ({
    staffId,
    isPermission,
    name: staffId,
    avatar: '',
  })
  const getAgents = vi.spyOn(serviceApi.contacts, 'getAgents')
  const getCommon = vi.spyOn(serviceApi.pile, 'getCommonDigital')
  let file: ReturnType<typeof openDatabase>
  const stored = () =>
    file.rows('SELECT staffId FROM digitals').map(row => (row as { staffId: string }).staffId)

  beforeEach(() => {
    file = openDatabase()
    connectDatabase(file.host)
    // The user may use a but not b. Both are returned and stored, but only a gets into the digest
    // list.
    getAgents.mockReset().mockResolvedValue([agent('a', true), agent('b', false)])
    getCommon.mockReset().mockResolvedValue({ digitalList: [{ staffId: 'a', digitalCode: 'a' }] })
    useUserStore().update_user_setting({ superEntrance: true })
  })
  afterEach(() => file.close())

  it('are those whom the user may use, and none without the tenant’s entrance', async () => {
    // Insists because an earlier test may have asked for the same tenant less than 1.5 seconds
    // ago.
    expect(await refreshSecretaryList({ force: true })).toHaveLength(2)
    // Storing is not awaited by the refresh, so the rows may come a little later.
    await vi.waitFor(() => expect(stored()).toEqual(['a', 'b']))
    const digests = cache.getDigestManager()
    expect([digests.secretaryList, digests.commonSecretaryList.length]).toEqual([['ipa_a'], 1])

    // the next start begins with those of the last time
    digests.updateSecretaryList([])
    // Fills the list only while it is empty, hence the clearing before. Of the two stored, only
    // the permitted one comes back.
    await showStoredSecretaries()
    expect(digests.secretaryList).toEqual(['ipa_a'])

    getAgents.mockResolvedValue(failure)
    // An error is handed on as it is, and the list stays.
    expect(await refreshSecretaryList({ force: true })).toBe(failure)
    expect(digests.secretaryList).toEqual(['ipa_a'])

    useUserStore().update_user_setting({ superEntrance: false })
    // Needs no `force`: without the entrance the lists are emptied before the check for repeats is
    // reached.
    expect(await refreshSecretaryList()).toEqual([])
    await vi.waitFor(() => expect(stored()).toEqual([]))
    expect([digests.secretaryList, digests.commonSecretaryList]).toEqual([[], []])
  })

  it('stay without the one that was taken out while they were on their way', async () => {
    const digests = cache.getDigestManager()
    getCommon.mockImplementationOnce(async () => {
      // Puts a new array in place while the request is under way. The refresh compares it with the
      // one from before by identity and so leaves the answer out, but still updates the
      // secretaries themselves.
      digests.updateCommonSecretaryList([])
      return { digitalList: [{ staffId: 'a', digitalCode: 'a' }] }
    })
    await refreshSecretaryList({ force: true })
    expect([digests.commonSecretaryList, digests.secretaryList]).toEqual([[], ['ipa_a']])
  })

  it('are not asked for twice in a row, unless somebody insists, nor kept for a tenant that was left', async () => {
    // A tenant that no other test uses, so that the first request here is not taken for a repeat.
    enter('twice')
    await refreshSecretaryList()
    await refreshSecretaryList()
    await refreshSecretaryList({ force: true })
    expect(getAgents).toHaveBeenCalledTimes(2)

    enter('left')
    // Not awaited: the request belongs to "left", and the tenant changes before its answer is
    // used.
    const loading = refreshSecretaryList()
    enter('entered')
    getAgents.mockClear()
    expect(await loading).toBeUndefined()
  })
})

describe('the copilot', () => {
  const getPermission = vi.spyOn(serviceApi.pile, 'getVpaOfDigestPms')
  const getAssistants = vi.spyOn(serviceApi.pile, 'getDigitalAiAssistants')
  const passedOn = vi.fn()
  // Each row as id, name, text, unread count and whether it is pinned.
  const entries = () =>
    cache
      .getDigestManager()
      .getAll()
      .map(({ id, digest, unreadNum, from }) => [
        id,
        from?.name,
        digest,
        unreadNum,
        cache.getProfileManager().isStick(id),
      ])
  // By default a push for s1 in the current tenant; the given attributes replace the defaults.
  const push = (attributes: Push['attributes']) =>
    processCopilotData({
      id: 'p',
      type: 'chat',
      from: 'service',
      to: '1001',
      category: 'COPILOT:CHAT',
      attributes: { ytenantId: 'home', sysid: 's1', ctime: 5, ...attributes },
    })

  beforeEach(async () => {
    passedOn.mockReset()
    $eventbus.$on('transparentMessageToCopilot', passedOn)
    getPermission.mockResolvedValue({ update: true })
    getAssistants.mockResolvedValue([
      { sysid: 's1', name: '日程', ctime: 5, seen: true },
      { sysid: 's2', name: '周报', ctime: 4, isTop: true },
    ])
    // Leaves the copilot allowed with s1 read and s2 unread and pinned, which is where each test
    // starts.
    await getCopilotPermission()
  })
  // The event bus outlives the test, so the listener has to be taken off.
  afterEach(() => $eventbus.$off('transparentMessageToCopilot', passedOn))

  it('brings its assistants into the list, as long as the user may use it', async () => {
    const both = entries()
    // `sort` works in place, so `both` is in order for the comparison below as well.
    expect(both.sort()).toEqual([
      ['s1', '日程', '', 0, false],
      ['s2', '周报', '', 1, true],
    ])
    getPermission.mockResolvedValue(failure)
    expect(await getCopilotPermission()).toBe(failure)
    expect(entries().sort()).toEqual(both)
    getPermission.mockResolvedValue({ update: false })
    await getCopilotPermission()
    expect(entries()).toEqual([])
    // Once the permission is gone, a push neither brings a row back nor is passed on.
    await push({ plainContent: '不再可见', sender: 'EC.1' })
    expect([entries(), passedOn.mock.calls.length]).toEqual([[], 0])
  })

  it('takes nothing back that has happened while the list was on its way', async () => {
    // The pushes are handled while the request is open, and the answer then shows the state from
    // before them. What they said must win: s1 pinned and unread, s2 read and no longer pinned.
    getAssistants.mockImplementationOnce(async () => {
      await push({ contentType: 'SETTING', isTop: true })
      await push({ seen: false, sender: 'EC.1', plainContent: '新建议' })
      await push({ sysid: 's2', seen: true })
      await push({ sysid: 's2', contentType: 'SETTING', isTop: false })
      return [
        { sysid: 's1', name: '日程', ctime: 5, seen: true },
        { sysid: 's2', name: '周报', ctime: 4, isTop: true },
      ]
    })
    await getCopilotPermission()
    expect(entries().sort()).toEqual([
      ['s1', '日程', '新建议', 1, true],
      ['s2', '周报', '', 0, false],
    ])

    // so they stand at the next start, before the service has answered
    await push({ contentType: 'SETTING', isTop: false })
    const stored = entries().sort()
    // Takes the rows and the permission away but leaves the stored copy, from which
    // `showKnownAssistants` rebuilds them.
    await removeAssistant()
    showKnownAssistants()
    expect(entries().sort()).toEqual(stored)
    // Takes effect only because showing the known assistants has allowed the copilot again.
    await push({ contentType: 'SETTING', isTop: true })
    expect(entries()).toContainEqual(['s1', '日程', '新建议', 1, true])
  })

  it('changes a row as its pushes say, and passes on what other devices did', async () => {
    getAssistants.mockClear()
    await push({ ytenantId: 'other', plainContent: '别的租户', sender: 'EC.1' })
    // Changes the row but is not passed on, since it comes from a PC. Without `plainContent`, the
    // text is taken from the first part of `content`.
    await push({ sender: 'EC.1', seen: false, content: [{ data: { text: '早上好' } }], clientType: 'PC' })
    await push({ contentType: 'SETTING', name: '日程小助手', isTop: true })
    expect(entries()).toContainEqual(['s1', '日程小助手', '早上好', 1, true])
    expect([passedOn.mock.calls.length, getAssistants.mock.calls.length]).toEqual([1, 0])
    // A text for an assistant that is not known yet makes its row at once and asks for the whole
    // list again.
    await push({ sysid: 'new', sender: 'EC.1', plainContent: '新' })
    expect(getAssistants).toHaveBeenCalledOnce()
    await flushPromises()
    // Removes those that the service's list brought, s1 and s2. The answer did not contain "new",
    // whose row came from the push alone, so it stays.
    await removeAssistant()
    expect(entries().map(([id]) => id)).toEqual(['new'])
  })
})
