/*
 * Runs the to-do modules against a fresh test database and cache, with the calls to the service
 * replaced by spies. Much of it is about timing: a mocked answer is held back, or pushes and user
 * actions are sent from inside the mock, so that the older answer arrives after the newer change.
 * The results are read from return values, from the arguments of the spies and straight from the
 * database tables. Sort order, time ranges, risk counts and the links to following to-dos are
 * covered as well.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { $eventbus } from '#common/eventbus'
import { ServiceError, serviceApi } from '#http'
import type { TodoRecord } from '#http/messageCenterRecords'
import { onTransparentMessage } from '#im/cache/intake/pushes/index'
import { createTestCache } from '#im/cache/testing/testCache'
import type { Push } from '#im/client'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore } from '#web/base'
import type { CategoryNode } from '../centre/types'
import { useTodoTree } from './categories/useTodoTree'
import { getTodoCategoryList } from './list/todoCategories'
import { appendAutoNextParams, autoNextIds } from './autoNext'
import { readSortChoice } from './list/sortChoice'
import { getTodoTimeRanges } from './list/timeRanges'
import {
  getRiskCategoryItems,
  selectPriorityRiskItems,
  updateRiskCategoryCounts,
} from './risk/riskCategories'
import { todoTagIds } from './risk/tags'
import { type RiskChoice, useRiskCategories } from './risk/useRiskCategories'
import { getTodoIncrease } from './todoIncrease'

const { todoCenter } = serviceApi

let database: ReturnType<typeof openDatabase>
// The database has to be open first, as both the connection and the test cache are given parts of
// it.
beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  database = openDatabase()
  connectDatabase(database.host)
  createTestCache({ DBManager: database.DBManager })
})
afterEach(() => {
  database.close()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

describe('what has changed', () => {
  const spy = () => vi.spyOn(todoCenter, 'getTodoIncrease')
  let pull: ReturnType<typeof spy>
  // `void` keeps the spy from being returned, because Vitest takes a function returned by
  // `beforeEach` for a cleanup and would call it after the test.
  beforeEach(() => void (pull = spy()))
  const stored = () => database.rows('SELECT primaryId FROM todoMessage')

  // The first pull saves 5 as the next time. The failed one leaves it alone, so the third asks
  // from 5 again, and its empty list still counts as stored and moves the time to 7.
  test('is stored, and asked for from there on', async () => {
    pull.mockResolvedValueOnce({ flag: 0, result: { data: [{ primaryId: '1' }], nextTs: 5 } })
    await getTodoIncrease({ userId: 'u' })
    pull.mockResolvedValueOnce(new ServiceError({ code: 503, message: '' }))
    await getTodoIncrease({ userId: 'u' })
    pull.mockResolvedValueOnce({ flag: 0, result: { data: [], nextTs: 7 } })
    await getTodoIncrease({ userId: 'u' })
    expect(pull.mock.calls.map(([query]) => query)).toMatchObject([
      { ts: 0, clearTs: 0 },
      { ts: 5 },
      { ts: 5 },
    ])
    expect([stored(), await database.DBManager.manager.readCache({ keyword: 'todoListNextTs' })]).toEqual([
      [{ primaryId: '1' }],
      '7',
    ])
  })

  test('is not taken back by an answer that was on its way', async () => {
    const tell = (category: string, attributes: Push['attributes'] = {}) =>
      onTransparentMessage({ id: '', type: 'chat', from: 'service', to: '1001', category, attributes })
    const data = ['done', 'deleted', 'open'].map(primaryId => ({ primaryId, doneStatus: 0, readTs: -1 }))
    const state = async () => ((await getTodoIncrease({})) as { result: { data: TodoRecord[] } }).result.data
    // The pushes are sent from inside the mock, after the pull has begun to collect changes and
    // before its answer is there. The answer still has all three to-dos open and unread, and the
    // collected changes must win over it.
    pull.mockImplementationOnce(async () => {
      tell('TODO_READ', { detailData: { primaryId: 'done', readTs: 8 } })
      tell('TODO_DONE', { detailData: { primaryId: 'done' } })
      tell('TODO_DELETE', { detailData: { primaryId: 'deleted' } })
      return { flag: 0, result: { data, nextTs: 5 } }
    })
    expect(await state()).toMatchObject([{ doneStatus: 1, readTs: 8 }, { doneStatus: 11 }, { doneStatus: 0 }])
    // Sorted by id the rows are `deleted`, `done`, `open`, hence 11, 1, 0.
    expect(database.rows('SELECT doneStatus FROM todoMessage ORDER BY primaryId')).toEqual([
      { doneStatus: 11 },
      { doneStatus: 1 },
      { doneStatus: 0 },
    ])

    pull.mockImplementationOnce(async () => {
      // Ignoring all names no to-do, yet it must reach each record of the late answer, including
      // the one that no other push touched.
      tell('TODO_IGNORE_ALL')
      return { flag: 0, result: { data, nextTs: 6 } }
    })
    expect((await state()).map(({ doneStatus }) => doneStatus)).toEqual([11, 11, 11])
  })

  test('may be everything: then it is asked for once more, and no oftener', async () => {
    await database.DBManager.todoMessage.insertTodo({ primaryId: 'old' })
    // Every pull is told to clear everything, as happens while this computer's clock is behind.
    // Without the `isAgain` stop the pulls would go on without end.
    pull.mockResolvedValue({ flag: 0, result: { clearAll: true, data: [{ primaryId: 'x' }] } })
    const reply = await getTodoIncrease({})
    await vi.waitFor(() => expect(pull).toHaveBeenCalledTimes(2))
    // A third pull would start without anyone waiting for it, so it gets a moment to show up
    // before the calls are counted.
    await new Promise(done => setTimeout(done, 20))
    // Records that come along with `clearAll` are passed on in the reply but not stored, so the
    // table is empty.
    expect([pull.mock.calls.length, stored()]).toEqual([2, []])
    expect(reply).toMatchObject({ result: { data: [{ primaryId: 'x' }] } })
    expect(pull.mock.lastCall![0].clearTs).toBeGreaterThan(0)
  })
})

// The order is found only in the local cache, while the settings of the service hold just
// `workReadSort`. The save has to send both, or the other setting would be lost.
test('an older client’s order moves to the service, with all else that is kept there', async () => {
  await database.DBManager.manager.saveCache({ keyword: 'todo_sortByTime', value: 'asc' })
  const content = JSON.stringify({ workReadSort: { sortFiled: 'utime' } })
  const read = vi.spyOn(todoCenter, 'getSettingInfo').mockResolvedValue({ flag: 0, result: { content } })
  const save = vi.spyOn(todoCenter, 'configSettingInfo').mockResolvedValue({ flag: 0 })
  expect(await readSortChoice()).toEqual({ sortMode: 'asc', timeMode: 'createTsLong' })
  await vi.waitFor(() => expect(save).toHaveBeenCalled())
  expect(save.mock.calls).toEqual([
    [
      {
        workReadSort: { sortFiled: 'utime' },
        todoSort: { sortFiled: 'createTsLong', sortType: 'asc' },
      },
    ],
  ])
  // If the settings cannot be read, there is no choice to return and nothing is saved, so the
  // count of saves stays at 1.
  read.mockResolvedValue(new ServiceError({ code: 503, message: '' }))
  expect([await readSortChoice(), save.mock.calls.length]).toEqual([undefined, 1])
})

// Months count from 0. Range 3 goes back 31 days and not one calendar month: from 29 March 2027 it
// reaches 26 February, from 31 March 28 February. Ranges 1 and 2 go back 7 and 14 days.
test.each([
  ['1', [2027, 0, 1], [2026, 11, 25]],
  ['1', [2027, 2, 7], [2027, 1, 28]],
  ['2', [2027, 2, 14], [2027, 1, 28]],
  ['3', [2027, 0, 1], [2026, 11, 1]],
  ['3', [2027, 2, 29], [2027, 1, 26]],
  ['3', [2027, 2, 31], [2027, 1, 28]],
  ['3', [2027, 4, 31], [2027, 3, 30]],
  ['3', [2027, 5, 15], [2027, 4, 15]],
] as [string, [number, number, number], [number, number, number]][])(
  'the range %s of %j begins on %j',
  (code, today, start) => {
    // The clock stands at nine in the morning, so the test also shows that a range begins at
    // midnight and ends with the last second of today.
    vi.useFakeTimers({ now: new Date(...today, 9) })
    const range = getTodoTimeRanges()
      .find(found => found.code === code)!
      .getTime()
    expect(range).toEqual([new Date(...start).getTime(), new Date(...today, 23, 59, 59).getTime()])
  },
)

test('categories keep the places that the user has given them while they were counted', async () => {
  const category = { id: 'c', cid: 'trips', pcid: '0', code: 't', source: 's', sortNum: 1, visible: 1 }
  vi.spyOn(todoCenter, 'categorySort').mockResolvedValue({ flag: 0 })
  // The tree is used without a component here, so it gets a scope of its own that the test can
  // stop.
  const scope = effectScope()
  scope.run(() =>
    useTodoTree({
      status: () => 0,
      riskItems: () => [],
      selection: () => ({ cate1st: '', cate2end: '' }),
      select() {},
      check() {},
    }),
  )
  // The user's new order is saved while the count is still under way. Waiting for the success
  // message makes sure of that sequence, and only then does the answer come with the old place 1.
  // The stored row must keep place 5 and hidden from the user, and take just the total of 3 from
  // the service.
  vi.spyOn(todoCenter, 'categoryTodoCount').mockImplementation(async () => {
    $eventbus.$emit('onTodoCategoryCommit', { resultArr: [{ id: 'c', sortNum: 5, visible: false }] })
    await vi.waitFor(() => expect(document.body.textContent).toContain('设置成功'))
    return { flag: 0, result: [{ ...category, totalCount: 3 }] }
  })
  await getTodoCategoryList(() => true)
  scope.stop()
  expect(database.rows('SELECT sortNum, visible, totalCount FROM todoCategory')).toEqual([
    { sortNum: 5, visible: 0, totalCount: 3 },
  ])
})

describe('risks', () => {
  // The ids are text in one tag and numbers in the others, while keys and filters use text. The
  // tag with `enable` 0 must not turn up in any result.
  const tags = [
    { id: '-1', tagName: '风险检查', count: 3, enable: 1 },
    { id: 2, tagName: '加急', count: 1, tagColor: '#f00', enable: 1 },
    { id: 3, tagName: '停用', count: 9, enable: 0 },
  ]

  test('are offered with what the service counts, and counted on', async () => {
    vi.spyOn(todoCenter, 'getTagInfoList').mockResolvedValue({ flag: 0, result: tags })
    const items = (await getRiskCategoryItems())!
    expect(selectPriorityRiskItems(items).map(({ key }) => key)).toEqual(['all', '2'])
    // Without a mark of its own to offer, the entry `all` is not offered alone.
    expect(selectPriorityRiskItems(items.filter(({ key }) => key !== '2'))).toEqual([])

    // Each call starts from the same `items`, and the expected numbers show that they are not
    // altered: the tag with id 2 drops to 0 in one call and is 1 again in the next.
    const count = (todo: object, type: string) =>
      updateRiskCategoryCounts(items, todo, type).map(item => item.count)
    // A `warningCount` of 0 still means that the check was made, so the first tag goes from 3 to
    // 4.
    expect(count({ warningCount: 0 }, 'TODO_ADD')).toEqual([undefined, 4, 1])
    // The tag is recognised by its name alone, and the type of the change may be in lower case.
    expect(count({ tags: [{ tagName: '加急' }] }, 'todo_done')).toEqual([undefined, 3, 0])
    expect(count({ tagIds: '2' }, 'TODO_READ')).toEqual([undefined, 3, 1])
    // `tagIds` goes before `tags`; blanks and empty pieces in it are dropped.
    expect(todoTagIds({ tagIds: ' 2, ,3', tags: [{ id: 4 }] })).toEqual(['2', '3'])
  })

  test('stand at once where they were known, and later than the categories only at the next opening', async () => {
    // Only `setTimeout` is replaced, so the test decides when a waiting period ends while promises
    // go on by themselves.
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    const ask = vi.spyOn(todoCenter, 'getTagInfoList')
    const failure = new ServiceError({ code: 503, message: '' })
    const counts = (risk: RiskChoice) => risk.riskCategoryItems.value?.map(({ count }) => count)

    ask.mockResolvedValueOnce(failure)
    const without = useRiskCategories()
    await without.load()
    expect(counts(without)).toEqual([])

    // The promise hands over its resolver at once, so the test can answer whenever it likes.
    let answer = (_reply: { flag: number; result: typeof tags }) => {}
    ask.mockReturnValueOnce(new Promise(done => (answer = done)))
    const first = useRiskCategories()
    const loaded = first.load()
    await database.DBManager.manager.allAnswered()
    // `undefined` means that it is still open whether there are risks, whereas an empty list means
    // that none are shown.
    expect(counts(first)).toBeUndefined()
    // After `hurry` and the end of the timers the list is settled as empty. The answer that comes
    // later must not change it any more, but it is kept for the next opening.
    first.hurry()
    vi.runAllTimers()
    answer({ flag: 0, result: tags })
    await loaded
    expect(counts(first)).toEqual([])

    ask.mockResolvedValue(failure)
    const second = useRiskCategories()
    await second.load()
    // The service fails from here on, so these numbers come from what the late answer left behind.
    // The third opening shows 0, so the change counted in the second was kept too.
    expect(counts(second)).toEqual([undefined, 3, 1])
    second.count({ tagIds: '2' }, 'TODO_DONE')
    const third = useRiskCategories()
    await third.load()
    expect(counts(third)).toEqual([undefined, 3, 0])
  })

  test('are counted again when to-dos went while the service was counting', async () => {
    const ask = vi.spyOn(todoCenter, 'getTagInfoList').mockResolvedValue({ flag: 0, result: tags })
    const risk = useRiskCategories()
    await risk.load()
    let answer = () => {}
    const late = new Promise<void>(done => (answer = done)).then(() => ({ flag: 0, result: tags }))
    // The second load gets this answer late, with the tag still at 1. As a to-do was done
    // meanwhile, the load has to ask again, and that answer says 0.
    ask.mockReturnValueOnce(late)
    const loaded = risk.load()
    ask.mockResolvedValue({ flag: 0, result: tags.map(tag => ({ ...tag, count: 0 })) })
    risk.count({ tagIds: '2' }, 'TODO_DONE')
    answer()
    await loaded
    expect(risk.riskCategoryItems.value?.at(-1)?.count).toBe(0)
  })

  test('narrow the list down by the marks behind a choice', async () => {
    vi.spyOn(todoCenter, 'getTagInfoList').mockResolvedValue({ flag: 0, result: tags })
    const risk = useRiskCategories()
    await risk.load()
    // The pieces of the array are evaluated from left to right, so the filter is read after the
    // choice has been made.
    const choose = (node: Partial<CategoryNode>) => [risk.choose(node as CategoryNode), risk.filter().tagIds]
    // `ai_first` stands for the marks apart from the risk check, `risk_check_first` for the check
    // alone. A foreign node returns false and empties the filter.
    expect(choose({ value: 'ai_first' })).toEqual([true, ['2']])
    expect(choose({ value: 'ai_2', isAiRiskCategory: true, riskCategoryKey: '2' })).toEqual([true, ['2']])
    expect(choose({ value: 'risk_check_first' })).toEqual([true, ['-1']])
    expect(choose({ value: 'other' })).toEqual([false, []])
  })
})

describe('the page of a to-do goes on to the next ones', () => {
  const list = Array.from({ length: 80 }, (_, n) => ({ id: `t${n}` }))

  test('in the order of the list', () => {
    // At most 50 ids are given, beginning with the opened to-do itself: t10 to t59. A to-do that
    // is not in the list stands alone.
    expect(autoNextIds(list, { id: 't10' })).toEqual(list.slice(10, 60).map(({ id }) => id))
    expect(autoNextIds(list, { id: 't79' })).toEqual(['t79'])
    expect(autoNextIds(list, { id: 'x' })).toEqual(['x'])
  })

  const query = 'todoPrimaryId=a%26b&todoCacheUuid=u'
  const signOn = 'https://h.example/ombra-uuas-user/userCode/privateDov'
  test.each([
    ['https://h.example/p', `https://h.example/p?${query}`],
    ['https://h.example/p?x=1#y', `https://h.example/p?${query}&x=1#y`],
    ['https://h.example/p#y', `https://h.example/p?${query}#y`],
    ['https://h.example/p?todoPrimaryId=1', 'https://h.example/p?todoPrimaryId=1'],
    [`${signOn}?a=1`, `${signOn}?a=1`],
    [
      `${signOn}?service=${encodeURIComponent('https://h.example/p#y')}`,
      `${signOn}?service=${encodeURIComponent(`https://h.example/p?${query}#y`)}`,
    ],
  ])('%s', (url, opened) => expect(appendAutoNextParams(url, { uuid: 'u', todoIds: ['a&b'] })).toBe(opened))
})
