import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Push } from '#im/client'
import { openDatabase } from '#im/database/testing/openDatabase'
import { KWIMCache } from '../..'
import { createListeningPage } from '../../testing/listeningPage'
import { createTestCache } from '../../testing/testCache'
import type { IMTodo } from '../../todos/todo'
import { onTransparentMessage } from '.'

let file: ReturnType<typeof openDatabase>
let world: ReturnType<typeof createTestCache>
let page: ReturnType<typeof createListeningPage>

beforeEach(() => {
  file = openDatabase()
  world = createTestCache({ DBManager: file.DBManager })
  page = createListeningPage()
})
afterEach(() => file.close())

const push = (category: string, attributes: Push['attributes'] = {}) =>
  onTransparentMessage({ id: '', type: 'chat', from: 'service', to: '1001', category, attributes })

describe('to-dos', () => {
  const entry = () => KWIMCache.getDigestManager().getTodoDigest()
  const stored = () => file.rows('SELECT primaryId, doneStatus, readTs, webUrl FROM todoMessage')
  const counts = { todoCount: 2, unReadCount: 9, unReadCountV2: 0 }
  const detailData = { primaryId: 't1', title: '审批', createTime: 5, doneStatus: 0, readTs: 3, webUrl: '/a' }
  const row = { primaryId: 't1', doneStatus: 0, readTs: -1, webUrl: '/a' }

  test('come unread, are read and done', async () => {
    push('TODO_ADD')
    expect(page.take()).toEqual([])
    push('TODO_ADD', { ...counts, detailData })
    await world.pass()
    expect(entry()).toMatchObject({ todoCount: 2, unreadNum: 0, message: { id: 't1' } })
    expect(stored()).toEqual([row])

    push('TODO_READ', {
      ...counts,
      detailData: { primaryId: 't1', readTs: 8, doneStatus: 1, latestReadTs: 8 },
    })
    await world.pass()
    expect([stored(), entry()]).toMatchObject([
      [{ ...row, readTs: 8 }],
      { latestReadTs: 8, message: { id: 't1' } },
    ])

    push('TODO_DONE', { todoCount: 1, detailData: { primaryId: 't1', webUrl: '' } })
    await world.pass()
    expect([stored(), entry()]).toMatchObject([[{ ...row, doneStatus: 1, readTs: 8 }], { todoCount: 1 }])

    push('TODO_IGNORE_CANCEL', { todoCount: 2, detailData: { primaryId: 't1' } })
    push('TODO_DELETE', { todoCount: 1, detailData: { primaryId: 't1', doneStatus: -1 } })
    await world.pass()
    expect([stored(), entry(), KWIMCache.getTodoManager().length]).toMatchObject([
      [{ primaryId: 't1', doneStatus: -1 }],
      { todoCount: 1, message: undefined },
      0,
    ])
    expect(page.takeNames()).toEqual([
      'onTodoAdded',
      'onTodoRead',
      'onTodoDone',
      'onTodoCancel',
      'onTodoDeleted',
    ])
  })

  test('are shown no more once they are deleted', () => {
    push('TODO_ADD', { ...counts, detailData })
    push('TODO_DELETE', { todoCount: 1, detailData: { primaryId: 't1' } })
    expect(entry()).toMatchObject({ message: undefined })
  })

  test('are ignored all at once', async () => {
    await file.DBManager.todoMessage.insertTodoCate({ id: 'c1', cid: 'c1', totalCount: 4 } as never)
    for (const primaryId of ['t1', 't2'])
      push('TODO_ADD', { ...counts, detailData: { ...detailData, primaryId } })
    page.take()
    push('TODO_IGNORE_ALL')
    await world.pass()
    expect(entry()).toMatchObject({ todoCount: 0, unreadNum: 0, message: undefined })
    expect(
      [...KWIMCache.getTodoManager().getAll(), ...stored()].map(one => (one as IMTodo).doneStatus),
    ).toEqual(Array(4).fill(11))
    expect([file.rows('SELECT totalCount FROM todoCategory'), page.take()]).toEqual([
      [{ totalCount: 0 }],
      [['onAllTodosIgnored']],
    ])
  })
})

describe('notices', () => {
  const notice = (noticeType: string, given: object = {}) => push('KorvaneNotice', { noticeType, ...given })
  const statuses = () => file.rows('SELECT id, status, utime FROM notifyMessage ORDER BY id')
  const unread = () => KWIMCache.getDigestManager().get('notify_app')?.unreadNum
  const ids = ['n1', 'n2', 'n3']

  beforeEach(async () => {
    const rows = ids.map(id => ({ id, room: 'notify_app', status: 'UNREAD' }))
    await file.DBManager.notify.insertNotify(rows)
    KWIMCache.getDigestManager().updateCache({ id: 'notify_app', type: 'pubaccount', unreadNum: 3 })
  })

  test('tell which notifications were read, here and on other devices', async () => {
    world.answers.chat.getNotifyUnread = ({ success }) => success?.({ unread: 7 })
    const utime = world.clock.now()
    for (const [n, notifyId] of ids.entries()) {
      KWIMCache.getMessageManager().updateCache({
        id: `m${n}`,
        type: 'pubaccount',
        from: { room: 'notify_app', roster: '' },
        dateline: n + 1,
        data: { content: notifyId, contentType: 2, extend: { notifyId } },
      })
    }
    const listed = () =>
      KWIMCache.getNotifyManager()
        .getMessageList('notify_app', 'unread')
        .map(({ notifyId }) => notifyId)

    notice('notify_work_status_change', { status: 'READ', notifyIds: ['n1'], unread: 2 })
    await world.pass()
    expect([statuses()[0], unread()]).toEqual([{ id: 'n1', status: 'READ', utime }, 2])
    expect(listed()).toEqual(['n2', 'n3'])

    notice('notify_work_status_change', { status: 'READ', updateType: 'all', unread: 0 })
    await world.pass()
    expect([statuses(), unread()]).toEqual([ids.map(id => ({ id, status: 'READ', utime })), 0])
    expect(listed()).toEqual([])

    notice('notify_delete', { notifyIds: ['n3'] })
    await world.pass()
    expect([statuses()[2], unread()]).toMatchObject([{ id: 'n3', status: 'DELETED' }, 7])
    const both = ['notifyStateChange', 'onKorvaneNotice']
    expect(page.takeNames()).toEqual([...both, ...both, 'onKorvaneNotice'])

    notice('notify_alarm_status_change', { status: 'UNREAD', notifyIds: ['n1'] })
    expect(page.takeNames()).toEqual(['alarmStateChange'])
  })

  test('about schedules and reminders are for the page', () => {
    const phone = { id: 1, clients: ['app'] }
    const desktop = { id: 2, clients: ['app', 'pc'] }
    notice('show_pop_card', { dialogs: [phone] })
    notice('something new')
    notice('ZEQ_SCHEDULE_CANCEL_NOTICE')
    notice('show_pop_card', { dialogs: [phone, desktop] })
    expect(page.take()).toMatchObject([
      ['onScheduleStateChange', {}],
      ['onStrongReminderStateChange', { dialogs: [desktop] }],
    ])
  })

  test('say how an invitation was answered, and what people are at', async () => {
    const notices = KWIMCache.getNotifyManager()
    const sysPending = vi.spyOn(notices, 'sysPending').mockReturnValue()
    notices.handler = {
      calendarShareInvite: ({ sidList, success }) => success({ [sidList]: { pending: 2 } }),
    }
    notice('ZEQ_SCHEDULE_INVITE_NOTICE_DONE', { sid: 12 })
    expect(sysPending).toHaveBeenCalledWith({ businessKey: '[12]' }, 2)

    file.DBManager.roster.insertRoster({ id: '1002', name: '李四' })
    await vi.waitFor(() => expect(file.rows('SELECT id FROM roster')).toHaveLength(1))
    const status = { memberId: 1002, icon: '🏖', description: '休假' }
    notice('ustate', { businessObj: { data: [status] } })
    await world.pass()
    expect(KWIMCache.getRosterManager().get('1002')?.workStatus).toEqual(status)
    expect(file.rows('SELECT workStatus FROM roster')).toEqual([{ workStatus: JSON.stringify(status) }])
  })
})
