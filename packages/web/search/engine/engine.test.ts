/*
 * Runs the whole search engine against mocked services, a test database and a clock that moves
 * when a test advances it. A test sets the answers, looks for a keyword and then reads the
 * category records that the tabs would show. Slow, late and repeated answers are staged with
 * promises left open and with steps of the clock. Flushing promises after such a step matters,
 * because the answers arrive asynchronously.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ServiceError } from '#http'
import type { FoundMember } from '#http/globalsearch'
import { useCommonStore } from '#web/base'
import { startSearch } from '../testing/searching'
import type { CategoryKey } from '../types'

let search: ReturnType<typeof startSearch>
// The void keeps the hook from returning the search, since Vitest treats a function returned from
// beforeEach as clean-up.
beforeEach(() => void (search = startSearch()))
afterEach(() => search.close())

/**
 * Read anew at each call, because a reset puts a new set of records in place of the old one.
 */
const results = () => search.engine.resultData.value
const members = (from: number, count: number): FoundMember[] =>
  Array.from({ length: count }, (_, index) => ({ memberId: from + index, name: `员工${from + index}` }))
/**
 * The mocks resolve with this error instead of rejecting, so a refusal arrives as an ordinary
 * reply. Its status is not 0, which tellOnce requires before it shows a message.
 */
const refusal = new ServiceError({ code: 9, message: '查询过于频繁', response: { status: 200 } })
/**
 * Elements with children are left out, or the wrappers around a toast would be counted along with
 * it.
 */
const toasts = () =>
  [...document.querySelectorAll('body *')].filter(
    ({ children, textContent }) => !children.length && textContent === refusal.message,
  )

/** An answer that comes when the test says so. */
function late<Answer>() {
  // The Promise constructor runs its callback at once, so answer is set before late returns.
  let answer!: (value: Answer) => void
  const promise = new Promise<Answer>(resolve => (answer = resolve))
  return { promise, answer }
}

it('finds what lies on this computer', async () => {
  const { DBManager } = search.database
  await DBManager.roster.insertFriends({ id: '1003', name: '王计划', subscription: 'both' })
  await DBManager.todoMessage.insertTodo([
    { primaryId: 't1', title: '计划一', createTsLong: 1, doneStatus: 0 },
    { primaryId: 't2', title: '计划二', createTsLong: 2, doneStatus: 1 },
  ])
  await DBManager.notify.insertNotify({
    notifyId: 'n1',
    title: '计划到期',
    status: 'UNREAD',
    room: 'notify_app',
    ctime: 1,
  })
  search.cache.getDigestManager().robotList = [{ name: '计划 播报', spellName: 'jihuabobao' }]
  search.cache.getAssistantManager().initCache()
  for (const [id, name] of [
    ['1002', '李计划'],
    ['1004', '赵传输'],
  ] as const) {
    // A recent contact needs both: the name in the roster and a conversation in the digests.
    search.cache.getRosterManager().updateCache({ id, name })
    search.cache.getDigestManager().updateCache({ id, type: 'chat', state: 'exists' })
  }
  await search.look('传输')
  expect(results().recentContacts.data.map(({ name }) => name)).toEqual(['文件传输助手', '赵传输'])
  await search.look('计划')
  // One type for each hit shown, in the order of the categories, so two to-do notices give
  // pendingNotice twice.
  const found = Object.values(results()).flatMap(({ type, data }) => data.map(() => type))
  expect(found).toEqual([
    'recentContacts',
    'friends',
    'robot',
    'pendingNotice',
    'pendingNotice',
    'workNotice',
  ])
  // Status 2 is the choice for what is still to be done, which leaves t1 with doneStatus 0.
  // getDataFun returns no promise, hence the polling below.
  results().pendingNotice.status = 2
  results().pendingNotice.getDataFun!()
  await vi.waitFor(() => expect(results().pendingNotice.totalData.map(({ id }) => id)).toEqual(['t1']))
})

it('shows nothing of an earlier keyword, whichever answer comes last', async () => {
  const first = late<FoundMember[]>()
  search.service.searchMember.mockReturnValueOnce(first.promise).mockResolvedValue(members(2, 1))
  // Not awaited, because this search cannot finish before first is answered. The answer comes
  // after the second search is through, and must not replace member 2.
  void search.look('a')
  await search.look('ab')
  first.answer(members(1, 1))
  await flushPromises()
  expect(results().contacts.data.map(({ memberId }) => memberId)).toEqual([2])
})

it('lets the newest choice win, where an answer for the one before is late', async () => {
  const first = late<{ list: { fid: string }[] }>()
  search.service.searchFile.mockReturnValueOnce(first.promise).mockResolvedValue({ list: [{ fid: 'new' }] })
  void search.look('计划')
  await vi.waitFor(() => expect(search.service.searchFile).toHaveBeenCalled())
  results().documents.status = 2
  results().documents.getDataFun!()
  // The choice of documents waits 300 on the clock before it asks, so that several ticks make one
  // request.
  search.clock.advance(300)
  await flushPromises()
  // The old answer comes last on purpose: if arrival decided, the list would now hold old.
  first.answer({ list: [{ fid: 'old' }] })
  await flushPromises()
  expect(search.service.searchFile.mock.lastCall![0].fileFrom).toBe(2)
  expect(results().documents.totalData.map(({ fid }) => fid)).toEqual(['new'])
})

it('offers more appointments where the service has more, and opens the list at the next one', async () => {
  const data = Array.from({ length: 25 }, (_, index) => ({
    sid: `s${index}`,
    title: '周会',
    startTime: index,
    endTime: index,
    isTop: index === 14,
  }))
  // Two hits fit into the preview of three, so the count alone would say there is no more. The
  // total of 5 makes the source say otherwise, and its word replaces the count.
  search.service.searchSchedule.mockResolvedValue({ data: data.slice(0, 2), total: 5 })
  await search.look('周会')
  expect(results().schedule.noMore).toBe(false)
  search.service.searchSchedule.mockResolvedValue({ data, total: 25 })
  search.host.selectedTab = 'schedule'
  await search.look('周会')
  // The next appointment has index 14, and a page of 10 is added to that: 24 of the 25 rows are
  // shown, with the chosen one among them.
  expect(results().schedule.allData).toHaveLength(24)
  expect(search.host.scrollToHit).toHaveBeenCalledWith(results().schedule.allData[14])
})

it('adds pages one at a time, without rows that are there already', async () => {
  const { searchMember } = search.service
  // The pages hold ids 1 to 10 and 10 to 18. Id 10 comes twice and is kept once, which makes 18
  // rows and not 19.
  searchMember.mockResolvedValueOnce(members(1, 10)).mockResolvedValueOnce(members(10, 9))
  search.host.selectedTab = 'contacts'
  await search.look('员工')
  // The second call returns early while the first is running. Otherwise both would ask for page 2,
  // and the service would be called three times.
  await Promise.all([search.engine.nextPage('contacts'), search.engine.nextPage('contacts')])
  const { allData, allNoMore, data, noMore } = results().contacts
  expect([allData.length, allNoMore, data.length, noMore]).toEqual([18, true, 3, false])
  expect(searchMember).toHaveBeenCalledTimes(2)
})

it('says once what the service said, asks again, and leaves the other categories alone', async () => {
  search.service.searchMember
    .mockResolvedValueOnce(refusal)
    .mockResolvedValueOnce(refusal)
    .mockResolvedValue(members(1, 1))
  // A plain failure of another category: it is marked as failed too, but only errors of the
  // contacts are passed on from the search to be told.
  search.service.searchDeptList.mockRejectedValue(new Error('broken'))
  search.service.searchPubaccounts.mockResolvedValue({
    pubAcctDisplayVos: [{ pubAccId: 'p1.x', pubAccName: '周刊' }],
  })
  await search.look('员')
  await search.look('员工')
  await flushPromises()
  // Both keywords were refused with the same message, and the engine remembers the messages it has
  // shown.
  expect(toasts()).toHaveLength(1)
  expect(results().subscriptions.data[0]?.id).toBe('p1')
  expect(
    Object.values(results())
      .filter(({ hasFailed }) => hasFailed)
      .map(({ type }) => type),
  ).toEqual(['contacts', 'dept'])
  // Far enough for the retry to be due. It gets the third answer, which fills the list and clears
  // the failure.
  search.clock.advance(2000)
  await flushPromises()
  expect(results().contacts.data).toHaveLength(1)
  expect(results().contacts.hasFailed).toBe(false)
})

it('ends to ask for what the service keeps refusing, until the user looks for something else', async () => {
  const forbidden = new ServiceError({ code: 403, message: '没有权限', response: { status: 403 } })
  search.service.searchMember.mockResolvedValue(forbidden)
  await search.look('员工')
  const pass = async () => {
    // 600 rounds of 2000 each. The flush in every round lets a retry fail and plan its successor
    // before the clock moves on; one big step would not give it the chance.
    for (let time = 0; time < 1200; time += 2) {
      search.clock.advance(2000)
      await flushPromises()
    }
  }
  await pass()
  const { length } = search.service.searchMember.mock.calls
  // A second stretch of the same length adds no call, so the retries have ended and are not merely
  // getting rarer.
  await pass()
  expect(search.service.searchMember).toHaveBeenCalledTimes(length)
  expect(results().contacts.hasFailed).toBe(true)
  // The new keyword is refused once as well. That its retry still happens shows that giving up
  // does not outlast the search.
  search.service.searchMember.mockResolvedValueOnce(forbidden).mockResolvedValue(members(1, 1))
  await search.look('员工1')
  await pass()
  expect(results().contacts.data).toHaveLength(1)
})

it('ends at once without a network, and looks again when there is one', async () => {
  const common = useCommonStore()
  common.update_on_line(false)
  await search.database.DBManager.application.insertApps([{ serviceCode: 'plan', serviceName: '计划管理' }])
  search.service.searchMember.mockResolvedValue(members(1, 1))
  await search.look('计划')
  expect(Object.values(results()).some(({ isLoading }) => isLoading)).toBe(false)
  expect(search.service.searchMember).not.toHaveBeenCalled()
  expect(results().g_apps.data.map(({ serviceCode }) => serviceCode)).toEqual(['plan'])
  // The stored applications are only a substitute, so the list must stay open for further pages
  // from the service.
  expect(results().g_apps.allNoMore).toBe(false)
  // Coming back online makes the engine repeat the categories that failed, without a new keyword.
  common.update_on_line(true)
  await vi.waitFor(() => expect(results().contacts.data).toHaveLength(1))
})

it('says which service is slow, and shows the stored applications meanwhile', async () => {
  const apps = late<object>()
  search.service.searchAppList.mockReturnValue(apps.promise)
  await search.database.DBManager.application.insertApps([{ serviceCode: 'plan', serviceName: '计划管理' }])
  void search.look('计划')
  await vi.waitFor(() => expect(results().g_apps.data).toHaveLength(1))
  // The other categories have ended by now, so the application search alone is still open when the
  // time for slowness is reached.
  search.clock.advance(1000)
  const slow = Object.values(results()).filter(({ isSlow }) => isSlow)
  expect(slow.map(({ type }): CategoryKey => type)).toEqual(['g_apps'])
  // The service may send an application as an object or as JSON text, and both have to be read.
  // The stored plan is in the answer too and must not appear twice.
  apps.answer({
    data: {
      content: [{ serviceCode: 'plan' }, JSON.stringify({ serviceCode: 'web', serviceName: '计划网' })],
    },
  })
  await flushPromises()
  expect(results().g_apps.data.map(({ serviceCode, isWebApp }) => [serviceCode, isWebApp])).toEqual([
    ['plan', undefined],
    ['web', true],
  ])
})

it('keeps the applications of the service when it does not answer again', async () => {
  await search.database.DBManager.application.insertApps([{ serviceCode: 'plan', serviceName: '计划管理' }])
  search.service.searchAppList
    .mockResolvedValueOnce({ data: { content: [{ serviceCode: 'web', serviceName: '计划网' }] } })
    .mockResolvedValue(refusal)
  await search.look('计划')
  // The list has rows, so this search is quiet: the stored part does not replace them, and the
  // refusal marks the failure without emptying them.
  await search.engine.init()
  expect(results().g_apps.hasFailed).toBe(true)
  expect(results().g_apps.data.map(({ serviceCode }) => serviceCode)).toEqual(['plan', 'web'])
})

it('completes documents by their ids, and keeps the list when that fails', async () => {
  const list = Array.from({ length: 25 }, (_, index) => ({ fid: `f${index}` }))
  search.service.searchFile.mockResolvedValue({ list })
  // The details come in reverse order, so a match by position would give f24 the title of f20.
  search.service.searchFileDetails.mockResolvedValueOnce(refusal).mockImplementation(async ({ fidList }) => ({
    list: fidList.toReversed().map(fid => ({ fid, title: `题${fid}` })),
  }))
  search.host.selectedTab = 'documents'
  await search.look('计划')
  await search.engine.nextPage('documents')
  // The list grows from 10 to 20 before the details of f20 to f24 are asked for. The refusal
  // therefore costs the titles, not the rows.
  expect(results().documents.allData).toHaveLength(20)
  await search.engine.nextPage('documents')
  const { allData, allNoMore } = results().documents
  // The first 20 documents are never asked for again, so index 19 has no title here, while index
  // 24 was completed by the second attempt.
  expect([allData.length, allNoMore, allData[19]?.title, allData[24]?.title]).toEqual([
    25,
    true,
    undefined,
    '题f24',
  ])
})
