import { beforeEach, expect, test } from 'vitest'
import { KWIMCache } from '..'
import { onTransparentMessage } from '../intake/pushes'
import { createTestCache } from '../testing/testCache'
import type { IMTodo } from '../todos/todo'
import type { IMNotifyDigest } from './notifyDigest'
import type { IMTodoDigest } from './todoDigest'

let world: ReturnType<typeof createTestCache>
let digests: ReturnType<typeof KWIMCache.getDigestManager>
beforeEach(() => {
  world = createTestCache()
  digests = KWIMCache.getDigestManager()
})

const notice = (id: string, extend?: object) => ({
  id,
  type: 'pubaccount' as const,
  from: { room: 'notify_app', roster: '1002' },
  to: '1001',
  status: 'unread',
  data: { content: `通知${id}`, contentType: 2, dateline: 1, extend: extend as never },
})

test('the notifications show the newest unread one, and ask for it once at a time', () => {
  const entry = digests.updateCache({ id: 'notify_app', unreadNum: 2, dateline: 7 }) as IMNotifyDigest
  digests.updateCache({ id: 'notify_app', force: true })
  const asked = world.askedFor('getNotifyHistoryByTs')
  expect(asked).toMatchObject([{ size: 1, status: 'unread', alarm: false }])
  asked[0]!.success!({ list: [notice('1')] })
  expect(entry).toMatchObject({ digest: '通知1', unreadNum: 2, sortTime: 7, notify: { id: '1' } })

  digests.updateNotifyDigest({})
  expect(world.askedFor('getNotifyHistoryByTs')).toHaveLength(1)
  digests.updateNotifyUnreadNumCache('notify_app', '-3', true)
  world.askedFor('getNotifyHistoryByTs')[1]!.error!('offline')
  expect(entry).toMatchObject({ digest: '通知1', unreadNum: 0, querying: false })
  world.clock.advance(500)
  world.askedFor('getNotifyHistoryByTs')[2]!.success!({ list: [] })
  expect(entry).toMatchObject({ digest: '还没有未读通知～', message: undefined })

  digests.updateCache({ id: 'notify_app', force: true })
  digests.destory()
  world.askedFor('getNotifyHistoryByTs')[3]!.success!({ list: [notice('4')] })
  expect(KWIMCache.getMessageManager().get('4')).toBeUndefined()
})

test('the notifications show one that has just come, though the time of the service is known from a late answer', () => {
  const now = world.clock.now()
  const entry = digests.updateCache({ id: 'notify_app' })
  world.askedFor('getNotifyHistoryByTs')[0]!.success!({ list: [] })
  KWIMCache.getMessageManager().noteServiceTime(now - 5000)
  world.answers.chat.getNotifyHistoryByTs = ({ ts, success }) =>
    void success!({ list: now <= Number(ts) ? [notice('5')] : [] })
  digests.updateNotifyUnreadNumCache('notify_app', 1, true)
  expect(entry).toMatchObject({ digest: '通知5' })
})

test('the first alert of all is in the list at once', () => {
  expect(digests.digestList).toEqual([])
  digests.updateCache({ id: 'notify_alarm', unreadNum: 1, dateline: 7 })
  expect(digests.digestList).toMatchObject([{ id: 'notify_alarm', unreadNum: 1 }])
})

test('a pinned digital assistant leads the list', () => {
  const assistant = { type: 'digitalAiAssistantDigest', dateline: 1, plainContent: '答案', digest: 'x' }
  digests.updateCache({ id: '1002', type: 'chat', dateline: 9 })
  digests.updateStickCache('1002', true)
  digests.updateCache({ id: 'ai1', ...assistant, stick: true, name: '小助' })
  digests.updateCache({ id: 'ai2', ...assistant })
  expect(digests.getAll()).toMatchObject([
    { id: 'ai1', digest: '答案', from: { name: '小助', type: 'digitalAiAssistant' } },
    { id: '1002' },
    { id: 'ai2', sortTime: 1 },
  ])
  // rows are drawn from texts alone
  digests.updateCache({ id: 'ai2', type: 'digitalAiAssistantDigest', plainContent: -1 as never })
  expect(digests.get('ai2')?.digest).toBe('-1')
  digests.updateCache({ id: 'ai1', type: 'digitalAiAssistantDigest', stick: false })
  expect(digests.get('ai1')).toMatchObject({ sortTime: 1, digest: '答案' })
})

test('the to-do centre shows its newest open item', () => {
  const todo = (id: string, createTime: number, doneStatus = 0) =>
    ({ id, createTime, doneStatus, title: `待办${id}` }) as IMTodo
  const update = (given: object) => digests.updateCache({ id: 'todo_digest', ...given }) as IMTodoDigest
  const nothing = { message: undefined, sortTime: 0, digest: '还没有待处理通知～' }

  const entry = update({ mute: true })
  expect(entry).toMatchObject({ ...nothing, mute: true, type: 'todo', from: { name: '待办通知' } })
  expect(update({ message: todo('1', 5), todoCount: 1, unReadCount: -1 })).toMatchObject({
    digest: '待办1',
    sortTime: 5,
    unreadNum: 0,
    mute: true,
  })
  expect(update({ message: todo('2', 4) }).digest).toBe('待办1')
  expect(update({ message: todo('3', 9, 1) }).digest).toBe('待办1')
  expect(update({ message: todo('1', 5, 1) })).toMatchObject(nothing)
  expect(update({ message: todo('4', 3), updateByNet: true })).toMatchObject({ digest: '待办4', sortTime: 3 })
  expect(update({ updateByNet: true })).toMatchObject(nothing)
  expect(world.askedFor('getHistoryTodo2')).toEqual([])
  update({ todoCount: 2 })
  const asked = () => world.askedFor('getHistoryTodo2')
  expect(asked()).toMatchObject([{ status: 'todo', skip: 0, limit: 1 }])
  asked()[0]!.error!('busy')
  world.clock.advance(5000)
  asked()[1]!.success!({ list: [{ ...todo('5', 6) }] })
  expect(entry).toMatchObject({ digest: '待办5', todoCount: 2 })
})

test('numbers that were on their way when something came or was read are asked for again', () => {
  const tell = (category: string, attributes: Record<string, unknown>) =>
    onTransparentMessage({ id: '', type: 'chat', from: 'service', to: '1001', category, attributes })
  const shown = () => [digests.getTodoDigest(), digests.get('notify_app')]
  const answer = (question: 'getTodoDigest' | 'getNotifyUnread', reply: object) =>
    world.askedFor(question).find(({ alarm }: { alarm?: boolean }) => !alarm)!.success!(reply as never)

  digests.updateCache({ id: 'notify_app', type: 'pubaccount' })
  digests.getRemoteTodo({})
  digests.getRemote({})
  world.askedFor('getRecentDigest')[0]!.success!({ list: [] })
  const detailData = { primaryId: 'new', title: '报销', doneStatus: 0, createTime: 9 }
  tell('TODO_ADD', { detailData, todoCount: 3, unReadCount: 3 })
  tell('KorvaneNotice', {
    noticeType: 'notify_work_status_change',
    notifyIds: ['1'],
    status: 'READ',
    unread: 5,
  })

  answer('getTodoDigest', { todoCount: 2, unReadCount: 2, abstractItem: {} })
  answer('getNotifyUnread', { unread: 6 })
  expect(shown()).toMatchObject([{ todoCount: 3, digest: '报销' }, { unreadNum: 5 }])
  world.clock.advance(500)
  expect(world.askedFor('getTodoDigest')).toHaveLength(2)
  expect(world.askedFor('getNotifyUnread')).toHaveLength(3)
})
