/*
 * Exercises the list of to-dos against a fake service and a fake main page, and the texts made
 * from templates. `tell` speaks as the main page, `sent` collects the types of what it is sent,
 * and the service cuts its pages out of `open`. A test therefore sets `open` before it starts the
 * list. Most results arrive through promises, so they are polled for.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { systemClock } from '#common/clock'
import { fakeShell } from '#common/testing/fakeShell'
import { serviceApi } from '#http'
import type { TodoRecord } from '#http/messageCenterRecords'
import { ServiceError } from '#http/serviceError'
import { connectStore } from '#web/base'
import { textsOf } from './texts'
import { useTodos } from './useTodos'

/**
 * Newest first: t0 has time 1000, t1 has 999, and so on, which is the descending order of the
 * service.
 */
const items = (count: number): TodoRecord[] =>
  Array.from({ length: count }, (_, at) => ({ primaryId: `t${at}`, createTsLong: 1000 - at, readTs: -1 }))

let open: TodoRecord[]
let tell: (type: string, data?: unknown) => void
let sent: unknown[]
let scope: ReturnType<typeof effectScope>
const asked = vi.spyOn(serviceApi.todoCenter, 'getTodolistByNet')

beforeEach(() => {
  // Makes pages of 20, 20 and 5; the short third one ends the list.
  open = items(45)
  sent = []
  // Replaced once the list registers its handler. `tell` reads the variable at each call, so it
  // reaches that handler.
  let hear = (_data: object) => {}
  const { korvane } = fakeShell()
  const dataSync = {
    receive(_channel: string, handler: typeof hear) {
      hear = handler
      return () => {}
    },
    sendToMessager: (_channel: string, { type }: { type: string }) => void sent.push(type),
  }
  Object.assign(korvane, { dataSync })
  vi.stubGlobal('korvane', korvane)
  tell = (type, data) => hear({ type, data })
  setActivePinia(createPinia())
  connectStore()
  scope = effectScope()
  // Holds no order, so the stored one is asked for; `start` gives undefined there, which counts as
  // 'desc'.
  vi.spyOn(serviceApi.todoCenter, 'getSettingInfo').mockResolvedValue({ flag: 0, result: {} })
  asked.mockImplementation(async ({ pageNo, sortType }) => {
    const sorted = sortType === 'asc' ? open.toReversed() : open
    // Pages count from 1, so page 2 is the slice from 20 to 40.
    return { flag: 0, result: sorted.slice((Number(pageNo) - 1) * 20, Number(pageNo) * 20) }
  })
})
// Ends the watchers and disposes of the list's listening, so no test hears the next one's
// messages.
afterEach(() => scope.stop())

async function start() {
  const todos = scope.run(() => useTodos(async () => undefined))!
  await expect.poll(() => todos.rows.value.length).toBe(Math.min(open.length, 20))
  return { ...todos, ids: () => todos.rows.value.map(({ primaryId }) => primaryId) }
}
const todo = (primaryId: string, createTsLong: number) => ({ detailData: { primaryId, createTsLong } })

it('loads page after page, and lists what comes where it belongs', async () => {
  const { rows, ids, count, loadMore, isEnd } = await start()
  expect(sent).toEqual(['request_todoCount'])
  tell('request_todoCount_reply', { todoCount: 45 })
  tell('todo_add', todo('new', 2000))
  tell('todo_add', todo('new', 2000))
  tell('todo_add', todo('t3', 997))
  // Counts as open, 46 to 47, but is not listed: its time 1 lies beyond the last loaded row, t19
  // with 981, and further pages are still to come.
  tell('todo_add', todo('old', 1))
  expect([count.value, rows.value.length, ids()[0]]).toEqual([47, 21, 'new'])
  // a page held it before the count was told
  tell('todo_add', { ...todo('new', 2000), todoCount: 48 })
  expect([count.value, rows.value.length]).toEqual([48, 21])

  loadMore()
  await expect.poll(() => rows.value.length).toBe(41)
  loadMore()
  await expect.poll(() => isEnd.value).toBe(true)
  expect(new Set(ids()).size).toBe(rows.value.length)
  // Nothing is left to load now, so even the oldest item has its place at the end.
  tell('todo_add', todo('older', 0))
  expect(ids().at(-1)).toBe('older')
})

it('follows what the user reads, does, and brings back', async () => {
  open = items(3)
  const { rows, ids, count } = await start()
  tell('todo_read', { detailData: { primaryId: 't1', readTs: 5 } })
  expect(rows.value.map(({ readTs }) => readTs)).toEqual([-1, 5, -1])
  tell('todo_done', { id: 't1', todoCount: 2 })
  tell('todo_delete', { detailData: { primaryId: 't2' }, todoCount: 1 })
  tell('unknown', { id: 't0' })
  expect([ids(), count.value]).toEqual([['t0'], 1])
  // No count comes along, so it rises by one. That works because removing t1 also forgot that it
  // was known.
  tell('todo_ignore_cancel', open[1])
  expect([ids(), count.value]).toEqual([['t0', 't1'], 2])
  tell('todo_sort_change', 'asc')
  await expect.poll(ids).toEqual(['t2', 't1', 't0'])
})

it('keeps what it was told of while a page was on its way', async () => {
  open = items(3)
  const { rows, ids } = await start()
  const stale = [...open]
  // The changes arrive after the request has begun and before its answer, which still has t2 and
  // an unread t1 and lacks the new item.
  asked.mockImplementationOnce(async () => {
    tell('todo_add', todo('new', 2000))
    tell('todo_read', { detailData: { primaryId: 't1', readTs: 5 } })
    tell('todo_done', { id: 't2' })
    return { flag: 0, result: stale }
  })
  tell('todo_refresh')
  // The new item was told without a reading time, t0 keeps -1, and t1 keeps 5 although the page
  // says otherwise.
  await expect.poll(() => rows.value.map(({ readTs }) => readTs)).toEqual([undefined, -1, 5])
  expect(ids()).toEqual(['new', 't0', 't1'])

  // nothing is left of it when the service is asked again
  tell('todo_refresh')
  await expect.poll(ids).toEqual(['t0', 't1', 't2'])
})

it('keeps the order that the user has just chosen when the stored one comes late', async () => {
  open = items(3)
  const kept = { flag: 0, result: { content: '{"todoSort":{"sortType":"desc"}}' } }
  let answer = (_reply: typeof kept) => {}
  // A promise runs its executor at once, so `answer` is set before the list asks.
  vi.mocked(serviceApi.todoCenter.getSettingInfo).mockReturnValue(new Promise(done => (answer = done)))
  const { rows } = scope.run(() => useTodos(async () => undefined))!
  tell('todo_sort_change', 'asc')
  answer(kept)
  // The count is requested only after the stored order has been dealt with, so waiting for it
  // proves that 'desc' came and was passed over.
  await expect.poll(() => sent).toEqual(['request_todoCount'])
  await expect.poll(() => rows.value.map(({ primaryId }) => primaryId)).toEqual(['t2', 't1', 't0'])
  expect(asked.mock.lastCall![0]).toMatchObject({ sortType: 'asc' })
})

it('keeps its rows when the service refuses, says so, and tries again', async () => {
  open = items(2)
  const { rows, hasFailed, ids } = await start()
  const later: (() => void)[] = []
  vi.spyOn(systemClock, 'after').mockImplementation((_time, run) => {
    later.push(run)
    return () => {}
  })
  // A refusal arrives as a resolved value, not a rejection; the list has to recognise it and
  // throw.
  asked.mockResolvedValueOnce(new ServiceError({ code: 1, message: 'busy' }) as never)
  tell('todo_refresh')
  await expect.poll(() => hasFailed.value).toBe(true)
  expect(rows.value).toHaveLength(2)
  open = items(1)
  tell('todo_refresh')
  // The failed page replaced nothing, so the next good one still takes the place of both rows.
  await expect.poll(ids).toEqual(['t0'])
  expect(hasFailed.value).toBe(false)
})

it('says a to-do by its template, and in its own words where the language lacks one', () => {
  const item = { primaryId: '1', title: 'own', content: 'text', templateId: 'a', i18nData: '{"who":"王五"}' }
  // Has no content and no value for `what`: the first falls back to the item's own text, the
  // second leaves its placeholder standing.
  const templates = new Map([['a', '{"en_US":{"title":"{{who}} asks for {{what}}"}}']])
  expect(textsOf(item, templates, 'en_US')).toEqual({ title: '王五 asks for {{what}}', content: 'text' })
  expect(textsOf(item, templates, 'zh_CN')).toEqual({ title: 'own', content: 'text' })
  expect(textsOf(item, new Map([['a', 'no json']]), 'en_US').title).toBe('own')
})
