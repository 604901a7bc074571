import { beforeEach, describe, expect, test, vi } from 'vitest'
import { KWIMCache } from '..'
import { createTestCache } from '../testing/testCache'
import type { TodoUpdate } from '../types'
import type { IMTodo } from './todo'

const minute = 60_000

let world: ReturnType<typeof createTestCache>
let todos: ReturnType<typeof KWIMCache.getTodoManager>
beforeEach(() => {
  world = createTestCache()
  todos = KWIMCache.getTodoManager()
})

/** To-do n, created in minute n. */
const todo = (n: number, given: TodoUpdate = {}) =>
  todos.updateCache({ primaryId: `t${n}`, createTsLong: n * minute, typeName: '审批', ...given })!

const idsOf = (list: IMTodo[]) => list.map(({ id }) => id)
/** Open and done ones, and the same of the one kind. */
const listed = () =>
  [undefined, '审批'].flatMap(type => [0, 1].map(status => idsOf(todos.getToDoList(status, type)).join()))

const entry = () => KWIMCache.getDigestManager().getTodoDigest()

describe('a to-do', () => {
  test('shows its space, its icon, its texts and where it leads', () => {
    world.cache.initCallbacks({
      getCurSpaceId: () => 'current',
      getTenantIdWithQzId: space => `tenant of ${space}`,
    })
    KWIMCache.getDigestManager().updateSpaceCache([{ id: 's1', name: '空间', tenantId: '7' }])
    const templates = KWIMCache.getMsgTplManager()
    templates.updateIcons({ tenantId: 7, serviceCode: 'plan', serviceIcon: 'plan.png' })
    templates.updateCache({ id: 'tpl', template: { zh_CN: { title: '你好{{name}}' } } })
    const created = '2024-05-06 07:08:09'
    const shown = todos.newTodoMessage({
      id: '1',
      tenantId: 7,
      serviceCode: 'plan',
      templateId: 'tpl',
      i18nData: '{"name":"小美"}',
      typeName: 'abc',
      businessData: '{"groupId":"g1"}',
      createTime: created,
      webUrl: 'a?m=${memberid}&d=${donestatus}&q=${qzid}&t=${tenantId}&m=${memberid}',
    })!
    expect(shown).toMatchObject({
      space: { name: '空间' },
      appIconUrl: 'plan.png',
      i18n: { data: { zh_CN: { title: '你好小美' } } },
      webUrl: 'a?m=1001&d=0&q=current&t=tenant of s1&m=${memberid}',
      businessId: '900150983cd24fb0d6963f7d28e17f72_0',
      todoType: { name: 'abc' },
      businessData: { groupId: 'g1' },
      createTsLong: Date.parse(created),
      readTs: -1,
    })
    expect([todos.getAll(), todos.newTodoMessage()]).toEqual([[], undefined])
  })

  test('keeps what an update leaves out, and its choice', () => {
    const first = todo(1, { title: '一', readTs: 5, select: true, warningCount: 2, tenantName: '公司' })
    todo(1, { title: '', doneStatus: null, select: false, createTsLong: undefined })
    expect(first).toMatchObject({ title: '一', readTs: 5, select: true, warningCount: 2, createTime: minute })
    todo(1, { warningCount: undefined })
    expect([first.warningCount, first.tenantName]).toEqual([undefined, '公司'])
  })
})

describe('the lists', () => {
  test('hold each to-do by status and by kind, also after a screen has sorted them', () => {
    const open = todos.getToDoList(0, '全部')
    todo(3)
    todo(1)
    expect(open).toBe(todos.getToDoList(0))
    open.reverse()
    todo(2)
    todo(4, { typeName: '日程', doneStatus: 1 })
    todo(5, { isUpdateByTypeName: true })
    todos.updateCache({ title: 'without an id' })
    expect(listed()).toEqual(['t1,t2,t3', 't4', 't1,t2,t3,t5', ''])
    expect(idsOf(todos.getAll())).toEqual(['t1', 't2', 't3', 't4', 't5'])

    expect(idsOf([todos.removeCache('t2')!])).toEqual(['t2'])
    expect([listed()[0], listed()[2], todos.get('t2')]).toEqual(['t1,t3', 't1,t3,t5', undefined])
    todos.clearCache()
    expect([open, todos.getAll()]).toEqual([[], []])
    expect(todos.getToDoList(0)).not.toBe(open)
  })

  test('let go of what is done; in one style it moves to the done ones that are loaded', () => {
    todo(1)
    todo(1, { doneStatus: 2 })
    expect(listed()).toEqual(['', '', '', ''])

    todos.todoStyle = 0
    todo(2)
    todo(2, { doneStatus: 2 })
    expect(listed()).toEqual(['', '', '', ''])
    todo(5, { doneStatus: 1 })
    for (const n of [4, 6]) todo(n)
    for (const n of [4, 6]) todo(n, { doneStatus: 1 })
    expect(listed()).toEqual(['', 't5,t6', '', 't5,t6'])
  })

  test('show the time above a to-do that comes a minute after the last one', () => {
    const shows = (createTsLong: number) => todo(createTsLong, { createTsLong }).showInterval
    expect([shows(1000), shows(60_999), shows(120_999)]).toEqual([true, false, true])
  })

  test('tell the conversation list of the newest open one', () => {
    for (const n of [2, 1]) todo(n, { title: `待办${n}` })
    todo(3, { doneStatus: 1 })
    expect(entry()).toMatchObject({ digest: '待办2', message: { id: 't2' } })
  })
})

describe('applications', () => {
  const groupApplication = (n: number, memberId: unknown = n) =>
    todo(n, { businessKey: `joinGroup_${n}`, businessData: { groupId: 7, memberId } })

  test('to groups are looked up together, and keep the first answer', () => {
    const joinGroup = vi.fn()
    groupApplication(1)
    todos.setHandler({ joinGroup, joinSpace: 'no function' as never })
    for (const n of [1, 2]) groupApplication(n)
    todo(3, { businessKey: 'other', businessData: { groupId: 7, memberId: 3 } })
    world.clock.advance(0)
    const applications = ['1', '2'].map(memberId => ({ gid: '7', memberId }))
    expect(joinGroup.mock.calls).toEqual([[expect.objectContaining({ gidMemberIdDTOList: applications })]])
    joinGroup.mock.calls[0]![0].success(applications.map(each => ({ ...each, pending: 1 })))
    todos.sysPending({ gid: 7, memberId: 2 }, -1)
    todos.sysPending({ gid: 7 }, 4)
    expect(todos.map(({ pending }) => pending)).toEqual([1, 1, undefined])
    groupApplication(1)
    world.clock.advance(1000)
    expect(joinGroup).toHaveBeenCalledOnce()
  })

  test('for larger groups are gathered, and told apart by who applied', () => {
    const groupApplyExpand = vi.fn()
    todos.setHandler({ groupApplyExpand })
    const keys = ['groupApplyExpand_7_a', 'groupApplyExpand_7_b']
    const apply = (n: number, fromId?: string) =>
      todo(n, { businessKey: keys[n - 1], businessData: { groupId: '7', fromId } })
    apply(1, 'a')
    world.clock.advance(299)
    apply(2)
    world.clock.advance(299)
    expect(groupApplyExpand).not.toHaveBeenCalled()
    world.clock.advance(1)
    const [query] = groupApplyExpand.mock.calls[0]!
    expect(query).toMatchObject({
      apply_ids: [
        { gid: '7', fromId: 'a' },
        { gid: '7', fromId: '' },
      ],
      businessKeys: { 7: keys },
    })
    const results = [
      { gid: '7', fromId: 'b', status: 2 },
      { gid: '8', status: 3 },
    ]
    query.success(results, query.businessKeys)
    expect(todos.map(({ pending }) => pending)).toEqual([undefined, 2])
  })

  test('to spaces are looked up when somebody asks', () => {
    const joinSpace = vi.fn()
    todos.setHandler({ joinSpace })
    world.cache.initCallbacks({ getZeqToken: () => 'token', getZeqSign: () => 'sign' })
    for (const n of [1, 2]) todo(n, { businessKey: 'joinSpace', businessData: { applyId: n } })
    world.clock.advance(300)
    expect(joinSpace).not.toHaveBeenCalled()
    for (const id of ['t1', 't2', 't1']) todos.getJoinSpacePending(id)
    world.clock.advance(300)
    expect(joinSpace.mock.calls).toMatchObject([[{ id: '1,2', token: 'token', sign: 'sign' }]])
    joinSpace.mock.calls[0]![0].success({ 2: { pending: 5 } })
    expect(todos.map(({ pending }) => pending)).toEqual([undefined, 5])
  })

  test('are settled by a key, or the first that fits a pattern', () => {
    for (const n of [1, 2, 3]) todo(n, { businessKey: `groupApplyExpand_${n}` })
    todos.sysPending({ businessKeyReg: /^GROUPAPPLYEXPAND_/i }, 1)
    todos.sysPending({ businessKey: 'groupApplyExpand_3' }, '2')
    expect(todos.map(({ pending }) => pending)).toEqual([1, undefined, 2])
  })

  test('are forgotten when the to-do centre is left', () => {
    const joinGroup = vi.fn()
    todos.setHandler({ joinGroup })
    groupApplication(1)
    todos.destory()
    groupApplication(2)
    world.clock.advance(1000)
    expect(joinGroup).not.toHaveBeenCalled()
  })
})

describe('what the user has seen', () => {
  test('is told of one to-do once', () => {
    const seen = todo(1, { spaceId: 's1', appId: 'app', businessKey: 'key' })
    KWIMCache.getDigestManager().updateCache({ type: 'todo', unReadCount: 3 })
    const read = () => todos.sendToDoReadedReceipts({ id: 't1', tenantId: '7' })
    read()
    const requests = world.askedFor('sendToDoReadedReceipts')
    expect(requests).toMatchObject([{ qz_id: 's1', appId: 'app', businessKey: 'key', tenantId: '7' }])
    requests[0]!.success!({})
    read()
    expect([seen.readTs, entry()!.unreadNum, world.askedFor('sendToDoReadedReceipts').length]).toEqual([
      world.clock.now(),
      2,
      1,
    ])
  })

  test('is counted once when the push is quicker than the answer', () => {
    todo(1, { spaceId: 's1', appId: 'app', businessKey: 'key' })
    KWIMCache.getDigestManager().updateCache({ type: 'todo', unReadCount: 3 })
    todos.sendToDoReadedReceipts({ id: 't1', tenantId: '7' })
    todos.updateCache({ id: 't1', readTs: 5 })
    KWIMCache.getDigestManager().updateCache({ type: 'todo', unReadCount: 2 })
    world.askedFor('sendToDoReadedReceipts')[0]!.success!({})
    expect(entry()!.unreadNum).toBe(2)
  })

  test('is told up to the newest to-do', () => {
    todos.sendToDoReceipts()
    expect(entry()).toBeUndefined()
    for (const n of [2, 1]) todo(n)
    KWIMCache.getDigestManager().updateCache({ type: 'todo', unReadCount: 3 })
    todos.sendToDoReceipts()
    expect([entry()!.unreadNum, world.askedFor('sendToDoReceipts')]).toMatchObject([
      0,
      [{ latestReadTs: 2 * minute }],
    ])
    world.askedFor('sendToDoReceipts')[0]!.success!()
    todos.sendToDoReceipts()
    expect(world.askedFor('sendToDoReceipts')).toHaveLength(1)
  })
})

describe('older to-dos', () => {
  const page = (...numbers: number[]) =>
    numbers.map(n => ({ primaryId: `t${n}`, createTsLong: n * minute, typeName: '审批' }))

  test('come one page at a time', () => {
    const [success, error] = [vi.fn(), vi.fn()]
    todo(5)
    todos.getHistoryTodo({ error })
    todos.getHistoryTodo({ error })
    const asked = () => world.askedFor('getHistoryTodo')
    expect(asked()).toMatchObject([{ beforeTs: 5 * minute }])
    asked()[0]!.error!('offline')
    todos.getHistoryTodo({ pageSize: 2, success })
    asked()[1]!.success!(page(4, 3))
    expect([idsOf(todos.getAll()), error.mock.calls]).toEqual([['t3', 't4', 't5'], [['offline']]])
    expect(success.mock.calls).toEqual([[{ isEnd: false }]])
  })

  test('come for each list of its own', () => {
    const success = vi.fn()
    const asked = () => world.askedFor('getHistoryTodo2')
    for (const typeName of ['全部', undefined, '审批'])
      todos.getHistoryTodo2({ status: 0, typeName, success })
    expect(asked()).toMatchObject([
      { status: 'todo', type: '', skip: 0, limit: 10, beforeTs: undefined },
      { status: 'todo', type: '审批' },
    ])
    asked()[1]!.success!({ list: page(2, 1) })
    expect(listed()).toEqual(['', '', 't1,t2', ''])
    expect(entry()).toMatchObject({ message: { id: 't2' } })
    asked()[0]!.success!({ list: [] })
    expect(entry()).toMatchObject({ message: undefined, digest: '还没有待处理通知～' })
    expect(success.mock.calls).toEqual([[{ isEnd: true }], [{ isEnd: true }]])
    todos.getHistoryTodo2({ status: 1 })
    expect(asked()[2]).toMatchObject({ status: 'done' })
  })

  test('of a user who has left are dropped', () => {
    todos.getHistoryTodo2({ status: 0 })
    world.cache.destory()
    world.askedFor('getHistoryTodo2')[0]!.success!({ list: page(1) })
    expect(todos.getAll()).toEqual([])
  })
})
