/*
 * Runs the notice list, the pulling of changes, the category tree and two components against a
 * mocked service, with a database and a cache made anew for each test. The array stored plays the
 * service's records: the mocked query filters and pages it, so changing it between two requests
 * imitates reading elsewhere. Tests change the service or the cache, flush promises, advance the
 * cache's own clock and then compare the titles in the list. That clock is separate from the faked
 * setTimeout.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type EffectScope, effectScope, h, nextTick, ref } from 'vue'
import { $eventbus } from '#common/eventbus'
import { ServiceError, serviceApi } from '#http'
import type { NotifyRecord } from '#http/messageCenterRecords'
import { KWIMCache } from '#im/cache'
import { onTransparentMessage } from '#im/cache/intake/pushes/index'
import { createTestCache } from '#im/cache/testing/testCache'
import { DBManager, connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, recordChanged } from '#web/base'
import type { CategoryNode } from '../centre/types'
import FsNotifyBar from './FsNotifyBar.vue'
import { chosenIn, countNotice, noticeTree } from './noticeTree'
import NotifyItem from './NotifyItem.vue'
import { notifyIncrease } from './notifyIncrease'
import { useNotices } from './useNotices'

/**
 * A higher number means a later time, so a list with the newest first counts downwards.
 */
const notice = (n: number, catid = 'news'): NotifyRecord => ({
  notifyId: `n${n}`,
  title: `公告${n}`,
  content: `内容${n}`,
  catid,
  ctime: n * 1000,
  status: 'UNREAD',
})

let stored: NotifyRecord[]
let isAway = false
const asked = vi.spyOn(serviceApi.notifyCenter, 'queryNotifyList')
const pull = vi.spyOn(serviceApi.notifyCenter, 'notifyIncrease')
let database: ReturnType<typeof openDatabase>
let world: ReturnType<typeof createTestCache>
let scope: EffectScope
let list: ReturnType<typeof useNotices>

beforeEach(async () => {
  // Just these two are faked; promises and Date go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  isAway = false
  pull.mockReset()
  stored = Array.from({ length: 45 }, (_, n) => notice(45 - n))
  // Status and keyword are applied before the page is cut out, so every notice that is read moves
  // the later pages forward.
  asked.mockReset().mockImplementation(async ({ pageNo = 1, readStatus, keyword = '' }) => {
    if (isAway) return new ServiceError({ code: 503, message: '服务繁忙' })
    const found = stored.filter(({ status, title }) => status === readStatus && title!.includes(keyword))
    return { flag: 0, result: found.slice((pageNo - 1) * 20, pageNo * 20) }
  })
  setActivePinia(createPinia())
  connectStore()
  database = openDatabase()
  connectDatabase(database.host)
  world = createTestCache({
    DBManager: database.DBManager,
    surroundings: { page: { changed: recordChanged, changedList: recordChanged } },
  })
  // The scope owns the composable's effects, so that afterEach can stop them before the database
  // closes.
  scope = effectScope()
  scope.run(() => (list = useNotices('notify_app')))
  list.change({})
  await flushPromises()
})
afterEach(() => {
  scope.stop()
  database.close()
  vi.useRealTimers()
})

const titles = () => list.rows.value.map(({ notify }) => notify!.title)

// The first page holds 45 to 26. Once ten of them are read, the service has 35 unread, and its
// second page would begin at 15: going on by page number would skip 25 to 16.
test('the list goes on behind what is left when notifications were read meanwhile', async () => {
  expect([titles().length, titles()[0]]).toEqual([20, '公告45'])
  // Each one is marked read on both sides: in the service's record and in the client's cache.
  for (const record of stored.slice(0, 10)) {
    record.status = 'READ'
    KWIMCache.getNotifyManager().toggleStatus({
      from: 'notify_app',
      notifyId: record.notifyId,
      status: 'read',
    })
  }
  world.clock.advance(20)
  expect([titles().length, titles()[0]]).toEqual([10, '公告35'])
  list.loadMore()
  await flushPromises()
  world.clock.advance(20)
  list.loadMore()
  await flushPromises()
  world.clock.advance(20)
  // All 35 that are left appear once and in order, with no gap where the pages moved.
  expect(titles()).toEqual(Array.from({ length: 35 }, (_, n) => `公告${35 - n}`))
  expect(list.isEnd.value).toBe(true)
})

test('what was read or came without a connection is taken over, and nothing is skipped behind it', async () => {
  const read = { ...notice(45), status: 'READ' as const }
  // Three cases at once: 45 was read elsewhere, 46 is new, and 3 is older than anything loaded so
  // far.
  list.merge([read, notice(46), notice(3)])
  world.clock.advance(20)
  // 46 and then 44 to 26 make 20 rows. Notice 3 is not among them, because showing it now would
  // hide the gap between 26 and 3.
  expect([titles().length, titles()[0], titles()[1]]).toEqual([20, '公告46', '公告44'])

  // The service now agrees with what was merged: 45 is no longer unread and 46 heads the list.
  stored = [notice(46), ...stored.slice(1)]
  list.loadMore()
  await flushPromises()
  list.loadMore()
  await flushPromises()
  world.clock.advance(20)
  expect(titles()).toEqual([46, ...Array.from({ length: 44 }, (_, n) => 44 - n)].map(n => `公告${n}`))
})

test('an answer that was on its way takes back nothing that was read meanwhile', async () => {
  const tell = (attributes: object) =>
    onTransparentMessage({
      id: '',
      type: 'chat',
      from: 'service',
      to: '1001',
      category: 'KorvaneNotice',
      attributes: { noticeType: 'notify_work_status_change', status: 'READ', ...attributes },
    })
  // Ids are compared as text, so "n5" to "n9" would match as well; they do not turn up because the
  // loaded page ends at n26.
  const unread = () => database.rows("SELECT id FROM notifyMessage WHERE status = 'UNREAD' AND id > 'n42'")
  // The push arrives while the request is under way, so the answer still describes the state
  // before it.
  const answerAfter = (tellChange: () => void, ...data: NotifyRecord[]) =>
    pull.mockImplementationOnce(async () => {
      tellChange()
      return { flag: 0, result: { data, nextTs: 9000 } }
    })
  const catchUp = async () =>
    list.merge((await notifyIncrease({ notifyType: 'NOTIFY', room: 'notify_app' }))!.data)

  // The answer calls n45 unread although the push has just marked it as read; the push has to win,
  // while n46, which it did not name, is taken in.
  answerAfter(() => tell({ notifyIds: ['n45'] }), notice(45), notice(46))
  await catchUp()
  world.clock.advance(20)
  expect([titles().slice(0, 2), unread()]).toEqual([
    ['公告46', '公告44'],
    [{ id: 'n43' }, { id: 'n44' }, { id: 'n46' }],
  ])

  // A push for "all" names no ids, yet it also covers n47, which the client first meets in this
  // answer.
  answerAfter(() => tell({ updateType: 'all' }), notice(44), notice(47))
  await catchUp()
  world.clock.advance(20)
  expect([titles(), unread()]).toEqual([[], []])

  // it is no old answer that knows of a later change
  answerAfter(() => {}, notice(45))
  await catchUp()
  world.clock.advance(20)
  expect(titles()).toEqual(['公告45'])
})

test('a service that is away is asked again, and an answer for an earlier search is dropped', async () => {
  isAway = true
  // This search would match 公告1 and 公告10 to 公告19; the check after the next search shows that none
  // of them slips in.
  list.change({ keywords: '公告1' })
  await flushPromises()
  expect([titles(), list.hasFailed.value]).toEqual([[], true])
  isAway = false
  list.change({ keywords: '公告45' })
  await flushPromises()
  expect([titles(), list.hasFailed.value]).toEqual([['公告45'], false])
})

test('what has changed is stored, and asked for from there the next time', async () => {
  pull.mockResolvedValueOnce({ flag: 0, result: { data: [notice(9)], nextTs: 9000 } })
  pull.mockResolvedValueOnce(new ServiceError({ code: 503, message: '服务繁忙' }))
  pull.mockResolvedValueOnce({ flag: 0, result: { data: [], nextTs: 9500 } })
  const ask = () => notifyIncrease({ userId: '1001', notifyType: 'NOTIFY', room: 'notify_app' })
  expect([(await ask())?.data?.length, await ask(), (await ask())?.nextTs]).toEqual([1, undefined, 9500])
  // The first pull starts at 0 and stores the nextTs of its answer, 9000. The failed second one
  // must not move that mark, so the third asks from 9000 again and nothing is missed.
  expect(pull.mock.calls.map(([{ ts }]) => ts)).toEqual([0, 9000, 9000])

  // after a lost connection nothing else would tell of them
  pull.mockResolvedValueOnce(new ServiceError({ code: 503, message: '服务繁忙' }))
  pull.mockResolvedValueOnce({ flag: 0, result: { data: [notice(10)], nextTs: 9900 } })
  // With isWanted a failed pull is repeated instead of giving undefined: the fourth call fails and
  // the fifth answers.
  const request = { userId: '1001', notifyType: 'NOTIFY', room: 'notify_app', isWanted: () => true } as const
  const missed = notifyIncrease(request)
  // vi.waitFor moves the faked timers on with each check, so a retry waiting on setTimeout gets
  // its turn.
  await vi.waitFor(() => expect(pull).toHaveBeenCalledTimes(5))
  expect((await missed)?.data?.length).toBe(1)
})

test('a category shows what is unread below it, and none where there is nothing', async () => {
  const row = (cid: string, pcid: string, totalCount: number) => ({
    id: `id-${cid}`,
    cid,
    pcid,
    code: cid,
    source: 's',
    defName: cid,
    visible: 1,
    totalCount,
    createTs: 1,
  })
  // The second row lies below the first: "schedule" has 1 unread of its own and 2 below it, "news"
  // has none.
  const rows = [row('schedule', '0', 1), row('invitation', 'schedule', 2), row('news', '0', 0)]
  await DBManager.notify.insertNotifyCate(rows, 'notify_app')
  const shown = (nodes: CategoryNode[] = []): unknown[] =>
    nodes.map(({ name, count, children }) => [name, count, ...(children ? [shown(children)] : [])])
  const tree = await noticeTree('notify_app', 'unread')
  // The head of the tree is left out. "news" is missing because nothing in it is unread, and 全部
  // below "schedule" repeats the sum of 3.
  expect(shown(tree.slice(1))).toEqual([
    [
      'schedule',
      3,
      [
        ['全部', 3],
        ['invitation', 2],
      ],
    ],
  ])
  expect(chosenIn(tree, 'id-schedule', 'id-invitation').second?.allCids).toEqual(['invitation'])
  // Among read notices the count does not matter, so "news" stays although it has 0.
  expect((await noticeTree('notify_app', 'read')).map(({ name }) => name)).toEqual([
    '全部',
    'schedule',
    'news',
  ])

  // some notifications name the category above the one in which they are counted
  const counts: number[] = []
  for (let read = 0; read < 3; read++) {
    await countNotice('schedule', 'minus')
    // After the third read the category has dropped out of the unread tree, and the missing entry
    // is taken as 0.
    counts.push((await noticeTree('notify_app', 'unread'))[1]?.count ?? 0)
  }
  expect(counts).toEqual([2, 1, 0])
})

test('a category is counted again when notices were read while the service was counting', async () => {
  vi.spyOn(serviceApi.notifyCenterCache, 'notifyIncrease').mockResolvedValue(undefined as never)
  const category = { id: 'c', cid: 'news', pcid: '0', code: 'n', source: 's', visible: 1 }
  const counts = vi.spyOn(serviceApi.notifyCenter, 'categoryQueryAll')
  // The event fires before this answer is given, so its count of 3 may be out of date and has to
  // be asked for again; the second answer says 2.
  counts.mockImplementationOnce(async () => {
    $eventbus.$emit('notifyStateChange', {
      noticeType: 'notify_work_status_change',
      status: 'READ',
      notifyIds: ['n45'],
    })
    return { flag: 0, result: [{ ...category, totalCount: 3 }] }
  })
  counts.mockResolvedValue({ flag: 0, result: [{ ...category, totalCount: 2 }] })
  const props = { account: 'notify_app' as const }
  const view = mount(FsNotifyBar, { props, global: { stubs: { CentreList: true } } })
  await vi.advanceTimersByTimeAsync(100)
  // The outdated 3 may be stored for a moment; what matters is that 2 stands in the end.
  await vi.waitFor(() =>
    expect(database.rows('SELECT totalCount FROM notifyCategory')).toEqual([{ totalCount: 2 }]),
  )
  // another notice of a category that is known by now is counted here
  $eventbus.$emit('onNotifyUpdate', 'n45')
  // Still two: the update for n45, whose category "news" is in the database, sets off no third
  // query.
  expect(counts).toHaveBeenCalledTimes(2)
  view.unmount()
})

test('what is looked for goes along to the other account, and is forgotten elsewhere', async () => {
  vi.spyOn(serviceApi.notifyCenterCache, 'notifyIncrease').mockResolvedValue(undefined as never)
  const account = ref('notify_app')
  // The key makes Vue replace the whole pane when the account changes, so the text cannot survive
  // inside the component and has to be carried over.
  const pane = () =>
    account.value ? h(FsNotifyBar, { key: account.value, account: account.value as 'notify_app' }) : null
  const view = mount({ render: pane }, { global: { stubs: { CentreList: true, FsNotifyMenu: true } } })
  const field = () => view.find('input').element.value
  await view.find('input').setValue('公告4')
  account.value = 'notify_alarm'
  await nextTick()
  // The new pane shows the text in its field and has also sent it with its request.
  expect([field(), asked.mock.lastCall![0].keyword]).toEqual(['公告4', '公告4'])
  // With no account there is no pane to take the text over, and it is forgotten before the next
  // one is mounted.
  account.value = ''
  await nextTick()
  account.value = 'notify_app'
  await nextTick()
  expect(field()).toBe('')
  view.unmount()
})

test('a notice bears the icon of its application as far as the client has it, else that of its account', async () => {
  const [message] = list.rows.value
  const view = mount(NotifyItem, { props: { message: message! } })
  // Gives the address when an image is shown, else the name of the drawn symbol, read from behind
  // the "#" in the markup.
  const icon = async (iconFont: string, newIcon?: string) => {
    Object.assign(message!.notify!, { iconFont, newIcon })
    // The notice is changed in place, so the view is told of it before the next tick is awaited.
    recordChanged(message!)
    await nextTick()
    const { tagName, outerHTML } = view.get('.picture').element
    return tagName === 'IMG' ? view.get('img').attributes('src') : /#([\w-]+)/.exec(outerHTML)![1]
  }
  const picture = 'https://apps.firm.example/p.png'
  // An icon font name that the client knows goes before the picture; an unknown one leaves the
  // place to the picture.
  expect(await icon('icon-folder', picture)).toBe('icon-folder')
  expect(await icon('icon-of-theirs', picture)).toBe(picture)
  // Once the picture has failed to load, the same address is not used again and the account's own
  // icon takes its place.
  await view.get('img').trigger('error')
  expect(await icon('icon-of-theirs', picture)).toMatch(/svg/)
  view.unmount()
})
