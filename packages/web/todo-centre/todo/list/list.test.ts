import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type EffectScope, effectScope, nextTick } from 'vue'
import { $eventbus } from '#common/eventbus'
import { ServiceError, serviceApi } from '#http'
import type { TodoRecord } from '#http/messageCenterRecords'
import { KWIMCache } from '#im/cache'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, recordChanged } from '#web/base'
import { workItemEvents } from '#web/notification/workItems'
import { useRiskCategories } from '../risk/useRiskCategories'
import { useTodoFilters } from '../useTodoFilters'
import { type TodoFilters, noFilters, noRisk, todoRequest } from './filters'
import { readPlan } from './queryPlan'
import { useLiveTodos } from './useLiveTodos'
import { type TodoList, useTodoList } from './useTodoList'

const todo = (n: number, given: Partial<TodoRecord> = {}): TodoRecord => ({
  primaryId: `t${n}`,
  title: `待办${n}`,
  catid: 'a',
  createTsLong: n * 1000,
  doneStatus: 0,
  ...given,
})
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, n) => from + n)

let stored: TodoRecord[]
let isAway = false
const asked = vi.spyOn(serviceApi.todoCenter, 'getTodolistByNet')

/**
 * Filters by status and keyword alone, not by category or time, so a test about those must store
 * only what fits. With 45 waiting, page 3 holds the last 5.
 */
function answer({ pageNo = 1, itemStatus, sortType, keyword = '' }: Record<string, unknown>) {
  if (isAway) return new ServiceError({ code: 503, message: '服务繁忙' })
  const direction = sortType === 'asc' ? 1 : -1
  // filter gives a new array, so sorting leaves the order of stored as it was. The records are
  // shared, and a changed doneStatus counts in the next answer.
  const result = stored
    .filter(
      ({ doneStatus, title }) =>
        (doneStatus === 0) === (itemStatus === 'todo') && title!.includes(String(keyword)),
    )
    .sort((one, other) => direction * (one.createTsLong! - other.createTsLong!))
    .slice((Number(pageNo) - 1) * 20, Number(pageNo) * 20)
  return { flag: 0, result }
}

let world: ReturnType<typeof createTestCache>
let database: ReturnType<typeof openDatabase>
let scope: EffectScope
let list: TodoList
const followers = {
  loadCategories: vi.fn(),
  countAnew: vi.fn(),
  countAgain: vi.fn(),
  count: vi.fn(),
  showAllCategories: vi.fn(),
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  isAway = false
  asked.mockReset().mockImplementation(async request => answer(request))
  setActivePinia(createPinia())
  connectStore()
  database = openDatabase()
  connectDatabase(database.host)
  world = createTestCache({
    surroundings: { page: { changed: recordChanged, changedList: recordChanged } },
  })
  scope = effectScope()
  scope.run(() => {
    list = useTodoList()
    useLiveTodos(list, followers)
  })
})
afterEach(() => {
  scope.stop()
  database.close()
  vi.useRealTimers()
})

/**
 * The order matters: due timers may start requests, their promises bring rows, the cache's clock
 * then moves by 20, and nextTick lets the watchers see the outcome.
 */
async function settle(time = 0) {
  await vi.advanceTimersByTimeAsync(time)
  await flushPromises()
  world.clock.advance(20)
  await nextTick()
}
const ids = () => list.rows.value.map(({ id }) => id)

/** What the service pushes, as the cache and the page hear of it. */
async function push(type: 'onTodoDone' | 'onTodoUpdate' | 'onTodoCancel', detailData: TodoRecord) {
  const known = KWIMCache.getTodoManager().get(detailData.primaryId)
  // Only an update may bring a to-do that the cache has not seen. This comes before the event,
  // since the listeners read the cache.
  if (known || type === 'onTodoUpdate') KWIMCache.getTodoManager().updateCache(detailData)
  const attributes = { detailData, type: 'TODO_ADD' }
  if (type === 'onTodoDone') $eventbus.$emit(type, known, { attributes } as never)
  else $eventbus.$emit(type, type === 'onTodoCancel' ? detailData : attributes)
  await settle()
}

describe('the list', () => {
  // Done to-dos drop out of the waiting ones, so the service's pages move up. After 13 are done, 7
  // rows are left and 32 wait; a plain second page would begin at t12 and miss t25 to t13. The
  // expected order proves that none is skipped or repeated.
  test('has more as long as something waits, for whoever works through it', async () => {
    stored = range(1, 45).map(n => todo(n))
    list.change({})
    await settle()
    const done: string[] = []
    while (list.rows.value.length) {
      const { id } = list.rows.value[0]!
      const record = stored.find(({ primaryId }) => primaryId === id)!
      record.doneStatus = 1
      done.push(id)
      await push('onTodoDone', record)
      if (list.rows.value.length < 8) list.loadMore()
      await settle()
    }
    expect(done).toEqual(range(1, 45).map(n => `t${46 - n}`))
  })

  test('shows a page as soon as it has come, and asks for it once', async () => {
    stored = range(1, 25).map(n => todo(n))
    list.change({})
    expect(ids()).toEqual([])
    await flushPromises()
    expect(ids().length).toBe(20)
    list.loadMore()
    await settle()
    expect(asked.mock.calls.map(([{ pageNo }]) => pageNo)).toEqual([1, 2])
  })

  test('leaves a category when all of it is done, and not while more of it waits', async () => {
    followers.showAllCategories.mockClear()
    // A category that was empty from the start is not left, as no to-do has gone from it since it
    // was chosen.
    stored = []
    list.change({ catid: ['a'] })
    await settle()
    expect(followers.showAllCategories).not.toHaveBeenCalled()

    stored = range(1, 21).map(n => todo(n))
    list.change({ catid: ['a'] })
    await settle()
    // The first page holds t21 to t2. All of these get done, which empties the rows while t1 still
    // waits at the service, so the category must stay.
    for (const record of stored.slice(1)) {
      record.doneStatus = 1
      await push('onTodoDone', record)
    }
    expect([ids(), followers.showAllCategories.mock.calls.length]).toEqual([[], 0])
    list.loadMore()
    await settle()
    expect(ids()).toEqual(['t1'])

    stored[0]!.doneStatus = 1
    await push('onTodoDone', stored[0]!)
    list.loadMore()
    await settle()
    expect(followers.showAllCategories).toHaveBeenCalledOnce()
  })

  test('counts anew when another device has ignored all of it', () => {
    const page = workItemEvents({ initNotification: vi.fn() })
    followers.countAnew.mockClear()
    page.onAllTodosIgnored()
    expect(followers.countAnew).toHaveBeenCalledOnce()
  })

  test('asks again for a page that failed, and for none that nobody wants any more', async () => {
    stored = range(1, 21).map(n => todo(n))
    isAway = true
    list.change({})
    await settle()
    expect([list.hasFailed.value, ids()]).toEqual([true, []])
    isAway = false
    // No call to the list comes before this: it asks again by itself within a second.
    await settle(1000)
    expect([list.hasFailed.value, ids().length]).toEqual([false, 20])

    let late = (_page: object) => {}
    // Holds back the reply to the next request, here the second page, until late is called.
    asked.mockImplementationOnce(() => new Promise(done => (late = done as typeof late)))
    list.loadMore()
    list.change({ keywords: '待办1' })
    await settle()
    // t2 does not contain the keyword, so it would show up in the rows if the outdated reply were
    // taken.
    late({ flag: 0, result: [todo(1), todo(2)] })
    await settle()
    expect(ids()).toEqual([...range(10, 19).reverse(), 1].map(n => `t${n}`))
  })

  test('takes in what fits it, whichever way it comes', async () => {
    stored = range(11, 12).map(n => todo(n))
    list.change({ catid: ['a'], time: { startTime: 5000, endTime: 20_000 } })
    await settle()
    await push('onTodoUpdate', todo(13))
    await push('onTodoUpdate', todo(14, { catid: 'b' }))
    // Of these four, t15 and t6 fit. t16 is of another category, and t99 lies at 99000, far past
    // the end of 20000 and its tolerance of 1000.
    $eventbus.$emit('onTodoConnect', { data: [todo(15), todo(16, { catid: 'b' }), todo(99), todo(6)] })
    // the conversation list looks for its newest one
    KWIMCache.getTodoManager().updateCache(todo(17, { catid: 'b' }))
    await settle()
    expect(ids()).toEqual(['t15', 't13', 't12', 't11', 't6'])

    await push('onTodoDone', todo(13, { doneStatus: 11 }))
    await push('onTodoCancel', todo(13))
    expect(ids()).toEqual(['t15', 't13', 't12', 't11', 't6'])
  })

  test('keeps out of the done ones what is older than the loaded part', async () => {
    stored = range(30, 60).map(n => todo(n, { doneStatus: 1 }))
    list.change({ status: 1 })
    await settle()
    // 31 are done and 20 of them loaded, t60 to t41. t5 is older than t41 and must wait for a
    // later page; t70 is newer than all and goes on top.
    await push('onTodoDone', todo(5, { doneStatus: 1 }))
    await push('onTodoDone', todo(70, { doneStatus: 1 }))
    expect([ids()[0], ids().at(-1)]).toEqual(['t70', 't41'])
  })
})

test('the order that the service keeps comes late, unless the user has chosen another one', async () => {
  stored = range(1, 2).map(n => todo(n))
  vi.spyOn(serviceApi.todoCenter, 'configSettingInfo').mockResolvedValue({ flag: 0 })
  const read = vi.spyOn(serviceApi.todoCenter, 'getSettingInfo')
  const kept = { flag: 0, result: { content: JSON.stringify({ todoSort: { sortType: 'asc' } }) } }
  const begin = () =>
    scope.run(() => {
      list.change({ sortMode: 'desc' })
      const chosen = useTodoFilters(list, useRiskCategories(), { multiSelect() {}, ignoreAll() {} })
      void chosen.takeOrders()
      return chosen
    })!
  read.mockResolvedValueOnce(new ServiceError({ code: 503, message: '服务繁忙' })).mockResolvedValue(kept)
  begin()
  // waitFor moves the faked timers on while it polls, so a delayed second try comes due.
  await vi.waitFor(() => expect(list.filters.value.sortMode).toBe('asc'))

  let answer = (_reply: typeof kept) => {}
  read.mockReturnValueOnce(new Promise(done => (answer = done)))
  const { onMenuAction } = begin()
  // Longer than the 300 ms that firstSortChoice waits, so the reply that follows is a late one.
  await settle(400)
  onMenuAction('todo_sort', 'asc')
  // Back at desc, where the list began: the value is the same, yet the user has chosen, and that
  // must outweigh the late asc.
  onMenuAction('todo_sort', 'desc')
  answer(kept)
  await settle(400)
  expect(list.filters.value.sortMode).toBe('desc')
})

const filters: TodoFilters = {
  ...noFilters,
  ...noRisk,
  status: 0,
  sortMode: 'asc',
  timeMode: 'createTsLong',
}
const plan = (content: object, isDone = false) =>
  readPlan({ _id: 'p', id: 'p', name: '', content: JSON.stringify(content) }, isDone)

// Each case changes the base filters, and only the fields it names are compared. A search turns
// asc into desc; a start of 0 counts as none and takes the end 9 with it. The plan that names no
// code gets no bounds, and the 5 and 9 of the filters are dropped.
test.each<[string, Partial<TodoFilters>, object]>([
  ['oldest first', {}, { itemStatus: 'todo', sortType: 'asc', createStartTs: '', createEndTs: '' }],
  ['a search', { keywords: 'x' }, { keyword: 'x', sortType: 'desc' }],
  ['no beginning', { time: { startTime: 0, endTime: 9 } }, { createStartTs: '', createEndTs: '' }],
  [
    'by when it was handled',
    { status: 1, timeMode: 'finishTsLong', time: { startTime: 5, endTime: 9 } },
    { itemStatus: 'unfolded_done', sortFiled: 'finishTsLong', finishStartTs: 5, finishEndTs: 9 },
  ],
  [
    'a plan in place of category and time',
    { catid: ['a'], time: { startTime: 5, endTime: 9 }, plan: plan({ catid2nd: ['b'], orgId: 7 }) },
    { catid1st: [], catid2nd: ['b'], createStartTs: '', orgid: '7', doneType: 'todo_all_undone' },
  ],
  [
    'a plan with days of its own',
    { plan: plan({ activeCreateTime: '', createRange: ['2026-01-02T00:00:00Z'], createEndTs: 9 }) },
    { createStartTs: Date.UTC(2026, 0, 2), createEndTs: '9' },
  ],
])('asks the service for %s', (_, changes, request) => {
  expect(todoRequest({ ...filters, ...changes }, 1)).toMatchObject(request)
})

test('a plan that cannot be read is none', () => {
  expect(readPlan({ _id: '', id: '', name: '', content: '{' }, false)).toBeUndefined()
})
