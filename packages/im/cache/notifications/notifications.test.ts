import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { openDatabase } from '#im/database/testing/openDatabase'
import { KWIMCache } from '..'
import { createTestCache } from '../testing/testCache'
import type { MessageUpdate } from '../types'
import type { IMNotifyMessage } from './notifyMessage'

const account = 'notify_app'

let world: ReturnType<typeof createTestCache>
let notifications: ReturnType<typeof KWIMCache.getNotifyManager>
beforeEach(() => {
  world = createTestCache()
  notifications = KWIMCache.getNotifyManager()
})

/** Notification n, as a message brings it. */
const notification = (n: number, given: MessageUpdate = {}, extend: object = {}) =>
  KWIMCache.getMessageManager().updateCache({
    id: `m${n}`,
    type: 'pubaccount',
    from: { room: account, roster: '' },
    to: '1001',
    dateline: n,
    sessionVersion: n,
    data: { content: `通知${n}`, contentType: 2, extend: { notifyId: `n${n}`, ...extend } },
    ...given,
  }) as IMNotifyMessage

const idsOf = (status: string) =>
  notifications.getMessageList(account, status).map(({ notifyId }) => notifyId)
const listed = () => [idsOf('unread').join(), idsOf('read').join()]
const isHistoryEnd = (isEnd: boolean) =>
  vi.spyOn(KWIMCache.getMessageManager(), 'isHistoryEnd').mockReturnValue(isEnd)

test('a notification knows who sent it, also where its notification does not say it', () => {
  KWIMCache.getMsgTplManager().updateIcons({ tenantId: 't1', serviceCode: 'plan', serviceIconFont: 'x' })
  const given = { tenantId: 'other', appId: 'a', pending: 1, title: '标题', utime: 5 }
  const extend = { tenantId: 't1', serviceCode: 'plan', cateid: 'c1', zeqdata: '{"content":"内容"}' }
  const message = notification(1, { ...given, status: 'UNREAD' }, extend)
  expect(message).toMatchObject({
    notifyId: 'n1',
    tenant_id: 't1',
    service_code: 'plan',
    catid: 'c1',
    status: 'unread',
    handlePending: 1,
    notify: { title: '标题', content: '内容', serviceCode: 'plan', pending: 1 },
  })
  notification(1, { id: 'n1', data: undefined, pending: 0, title: '', status: 'READ' })
  expect(message).toMatchObject({
    title: '标题',
    pending: 1,
    utime: 5,
    catid: 'c1',
    status: 'read',
    notifyId: 'n1',
  })
  expect(notifications.newMessage({ id: 'm9', title: '新' })).toMatchObject({ title: '新', status: 'unread' })
  expect(KWIMCache.getMessageManager().get('m9')).toBeUndefined()
})

describe('the lists of an account', () => {
  test('hold what is read and what is not, the oldest first', () => {
    const unread = notifications.getMessageList(account, 'unread')
    for (const n of [3, 1]) notification(n)
    unread.reverse()
    notification(2)
    notification(4, { status: 'READ' })
    notification(5, { status: 'EXPIRED' })
    notification(6, { isJustCache: true })
    expect([listed(), unread.length]).toEqual([['n1,n2,n3', 'n4'], 3])
    expect(notifications.keys().sort()).toEqual(['n1', 'n2', 'n3', 'n4', 'n5', 'n6'])
    notification(3, { status: 'READ' })
    expect(listed()).toEqual(['n1,n2', 'n3,n4'])

    KWIMCache.getMessageManager().removeCache('n1')
    notifications.removeCache('n3')
    expect([listed(), notifications.get('n1')]).toEqual([['n2', 'n4'], undefined])
    expect(notifications.getCacheListByNotifyId('n4')).toBe(notifications.readList)
    expect(notifications.getCacheListByMessageId('n2')).toBe(notifications.unReadList)
  })

  test('keep the newest ones when the account is no longer shown', () => {
    for (const n of [1, 2, 3]) notification(n)
    notification(0, { temped: true, sessionVersion: 0 })
    for (const n of [5, 6]) notification(n, { status: 'READ' })
    notifications.getMessageList(account, 'unread').reverse()
    KWIMCache.getMessageManager().removeMessageList(account, 1)
    expect(listed()).toEqual(['n0,n3', 'n6'])
    expect(notifications.keys().sort()).toEqual(['n0', 'n3', 'n6'])
  })

  test('exchange a notification whose status changes', () => {
    const success = vi.fn()
    for (const n of [1, 3]) notification(n)
    notification(2, { status: 'READ' })
    const read = (notifyId: string) => notifications.toggleStatus({ notifyId, status: 'read', success })
    read('n3')
    read('n3')
    expect([listed(), success.mock.calls.length]).toEqual([['n1', 'n2,n3'], 2])

    isHistoryEnd(false)
    read('n1')
    expect([listed(), KWIMCache.getMessageManager().get('n1')]).toEqual([['', 'n2,n3'], undefined])
    notification(1)
    isHistoryEnd(true)
    read('n1')
    expect(listed()).toEqual(['', 'n1,n2,n3'])

    const error = vi.fn()
    notifications.toggleStatus({ error })
    notifications.toggleStatus({ notifyId: 'unknown', error, success })
    expect([error.mock.calls.length, success.mock.calls.length]).toEqual([1, 4])
  })

  test('are empty of unread ones when all were read', () => {
    const message = notification(1)
    notifications.toggleStatusAll(account)
    notification(1, { title: '新' })
    expect([message.status, listed()]).toEqual(['read', ['', 'n1']])
  })
})

describe('stored notifications', () => {
  let database: ReturnType<typeof openDatabase>
  afterEach(() => database.close())

  test('come into the list of their new status when they fit the filters of the screen', async () => {
    database = openDatabase()
    const { notify } = database.DBManager
    world = createTestCache({ DBManager: database.DBManager })
    notifications = KWIMCache.getNotifyManager()
    const row = (n: number, catid: string) => ({ id: `n${n}`, catid, ctime: n, utime: 10 - n, room: account })
    const zeqData = { type_detail: 'x', title: '业务' }
    await notify.insertNotify([
      { ...row(1, 'c1'), title: '标题', webUrl: 'https://a.test' },
      { ...row(2, 'c2'), zeqData },
      row(3, 'c12'),
    ])
    const change = { notifyId: ['n1', 'n2', 'n3'], status: 'READ' }
    await notifications.setStatusChange({ ...change, cateId: "'c2','c1'" })
    expect(idsOf('read')).toEqual(['n2', 'n1'])
    expect(notifications.get('n1')!.notify).toMatchObject({ title: '标题', detail_url: 'https://a.test' })
    expect(notifications.get('n2')!.notify).toMatchObject({ title: '业务' })
    expect(KWIMCache.getDigestManager().get(account)).toBeUndefined()

    await notifications.setStatusChange({ ...change, timeMode: 'utime' })
    expect(idsOf('read')).toEqual(['n1', 'n2', 'n3'])

    const unread = async (timeFilter: object) => {
      KWIMCache.getMessageManager().destory()
      notifications.destory()
      await notifications.setStatusChange({ ...change, status: 'UNREAD', timeFilter })
      return idsOf('unread')
    }
    expect(await unread({ startTime: 2 })).toEqual(['n3'])
    expect(await unread({ startTime: 1, endTime: 2 })).toEqual(['n2', 'n1'])
  })
})

describe('invitations', () => {
  const invitation = (n: number, sid: unknown, kind = 'schedule_invite') =>
    notification(n, {}, { zeqdata: { type_detail: kind, srcData: { sid } } })

  test('are looked up together, and keep the first answer', () => {
    const [scheduleInvite, calendarShareInvite] = [vi.fn(), vi.fn()]
    notifications.setHandler({ scheduleInvite, calendarShareInvite })
    const messages = [invitation(1, 7), invitation(2, 8), invitation(3, 7)]
    invitation(4, 9, 'calendar_share_invite_2')
    invitation(5, 10, 'task_invite')
    world.clock.advance(0)
    expect(scheduleInvite.mock.calls).toMatchObject([[{ sidList: '[7,8]', memberId: '1001' }]])
    expect(calendarShareInvite.mock.calls).toMatchObject([[{ sidList: '[9]' }]])

    scheduleInvite.mock.calls[0]![0].success({ 7: { pending: 1 } })
    notifications.sysPending({ businessKey: '7' }, 2)
    expect(messages.map(({ notify, handlePending }) => [notify!.pending, handlePending])).toEqual([
      [1, 2],
      [0, 1],
      [1, 2],
    ])
    expect(world.callsOf('notify.insertPending')).toEqual(['n1', 'n3'].map(id => ({ id, pending: 1 })))
    invitation(1, 7)
    world.clock.advance(0)
    expect(scheduleInvite).toHaveBeenCalledOnce()
  })
})

describe('requests', () => {
  test('mark as read what is unread, for the account that is named', () => {
    const error = vi.fn()
    notification(1)
    notification(2, { status: 'READ' })
    notifications.notifyBatchReadByIds({ from: account, notifyIds: ['n2', 'n3'], error })
    expect(error.mock.calls).toEqual([[]])
    notifications.notifyBatchReadByIds({ from: account, notifyIds: ['n1', 'n2'] })
    notifications.notifyBatchAllRead({ from: 'notify_alarm' })
    expect(world.askedFor('notifyBatchStatus')).toMatchObject([
      { alarm: false, notifyIds: ['n1'] },
      { alarm: true },
    ])
    expect(listed()).toEqual(['n1', 'n2'])
  })

  test('ask for the recent history once for a user', () => {
    const success = vi.fn()
    const asked = () => world.askedFor('getNotifyHistoryRecently')
    for (let time = 0; time < 2; time++) notifications.getNotifyHistoryRecently({ success })
    asked()[1]!.success!({ list: [] })
    notifications.getNotifyHistoryRecently({ success })
    expect([asked().length, success.mock.calls]).toEqual([2, [[{ list: [] }]]])
  })

  test('ask for what is new since the stored times', async () => {
    const stamps: Record<string, string> = { todoTs: '5', alarmTs: '7' }
    world.answers.database.manager = {
      readCache: async ({ keyword }: { keyword: string }) => stamps[keyword] ?? '',
    }
    await notifications.getAllNotifyHistoryRecently({})
    expect(world.askedFor('getAllNotifyHistoryRecently')).toMatchObject([
      { todoTs: 5, notifyTs: undefined, alarmTs: 7 },
    ])
  })
})
