/*
 * Checks useInitiated by itself and, in two tests, inside the mounted InitiatedList. The list
 * request is a mock, so a test can change what is stored between two pages and count the calls.
 * Fake timers are the rule, moved on by settle after each act; the last test goes back to real
 * ones and reads its categories from a test database.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type EffectScope, effectScope } from 'vue'
import { $eventbus } from '#common/eventbus'
import { ServiceError, serviceApi } from '#http'
import type { InitiatedItem } from '#http/messageCenterRecords'
import { DBManager, connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore } from '#web/base'
import InitiatedList from './InitiatedList.vue'
import { useInitiated } from './useInitiated'

const asked = vi.spyOn(serviceApi.todoCenter, 'getInitiateList')
const item = (n: number) => ({ id: `d${n}`, title: `单据${n}` }) as InitiatedItem

let scope: EffectScope
let list: ReturnType<typeof useInitiated>
/**
 * Moves the fake clock by 100 ms and lets promises run as well, so delayed requests are sent and
 * answered before the next line.
 */
const settle = () => vi.advanceTimersByTimeAsync(100)

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  connectStore()
  asked.mockReset()
  scope = effectScope()
  // The scope stands in for a component: stopping it after the test ends the watchers and runs the
  // cleanup.
  scope.run(() => (list = useInitiated(() => '')))
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

test('a document that is started meanwhile keeps the older ones from nobody', async () => {
  const stored = Array.from({ length: 45 }, (_, n) => item(n))
  asked.mockImplementation(async ({ pageNo = 1 }) => ({
    flag: 0,
    result: stored.slice((pageNo - 1) * 20, pageNo * 20),
  }))
  list.change()
  await settle()
  // Moves all others down by one, so page 2 begins with d19, which page 1 had already brought. It
  // must appear only once.
  stored.unshift(item(99))
  // Asks seven times, but the pages bring 20, 20 and 6 entries. The short third one ends the list,
  // hence three calls in all.
  for (let page = 2; page < 9; page++) {
    list.loadMore()
    await settle()
  }
  // The 45 old ones are there without gap or repetition; d99 is not, as it came in above the first
  // page.
  expect(list.data.value.map(({ id }) => id)).toEqual(stored.slice(1).map(({ id }) => id))
  expect(asked).toHaveBeenCalledTimes(3)
})

test('who comes back sees what was decided and started meanwhile, and keeps his place', async () => {
  const stored = Array.from({ length: 25 }, (_, n) => item(n))
  // Heeds the page size, so that a reload may ask for more than 20 at once.
  asked.mockImplementation(async ({ pageNo = 1, pageSize = 20 }) => ({
    flag: 0,
    result: stored.slice((pageNo - 1) * pageSize, pageNo * pageSize),
  }))
  // Never settles, which keeps the service's categories out of this test.
  vi.spyOn(serviceApi.todoCenterCache, 'categoryInitiate').mockReturnValue(new Promise(() => {}))
  const page = mount(InitiatedList, {
    props: { keywords: '', isShown: true },
    global: { stubs: { TodoList: true, InitiatedFilter: true } },
  })
  const shown = page.getComponent({ name: 'TodoList' })
  await settle()
  shown.props('pages').loadMore()
  await settle()

  // d22 lies on the second page. Reading only the first again would miss its new status.
  stored[22] = { ...item(22), status: 'END' }
  stored.unshift(item(99))
  $eventbus.$emit('win-focus')
  await settle()
  expect(shown.props('rows')).toEqual(stored)

  // A list that is not shown must not ask when the window gets the focus.
  await page.setProps({ isShown: false })
  asked.mockClear()
  $eventbus.$emit('win-focus')
  await settle()
  expect(asked).not.toHaveBeenCalled()
  page.unmount()
})

test('the list ends with the present moment, and for all time nowhere', async () => {
  asked.mockResolvedValue({ flag: 0, result: [] })
  const begin = Date.now()
  // No time given ends with now, empty strings stay empty, and a given end is sent as it is: 9.
  for (const time of [undefined, { startTime: '', endTime: '' } as const, { startTime: 5, endTime: 9 }]) {
    list.change({ time })
    await settle()
  }
  const ends = asked.mock.calls.map(([{ initiateEndTs }]) => initiateEndTs)
  expect(ends.slice(1)).toEqual(['', 9])
  expect(ends[0]).toBeGreaterThanOrEqual(begin)
})

test('what the service refuses is asked for again only when the user wants it', async () => {
  // The failure is resolved, not thrown, as the service call hands back errors as values.
  asked.mockResolvedValue(new ServiceError({ code: 403, message: '授权失败', response: { status: 403 } }))
  list.change()
  await settle()
  // Scrolling on after a failure must not ask again, so the count of calls stays at 1 until retry.
  list.loadMore()
  await settle()
  expect([asked.mock.calls.length, list.hasFailed.value]).toEqual([1, true])
  asked.mockResolvedValue({ flag: 0, result: [item(1)] })
  list.retry()
  await settle()
  expect([list.data.value.length, list.hasFailed.value]).toEqual([1, false])
})

test('a category that was chosen stays marked when the service tells of the categories late', async () => {
  vi.useRealTimers()
  const database = openDatabase()
  connectDatabase(database.host)
  const row = (cid: string) => ({ id: `id-${cid}`, cid, pcid: '0', code: cid, source: 's', visible: 1 })
  const rows = ['合同', '报销'].map(name => ({ ...row(name), defName: name }))
  await DBManager.todoMessage.insertTodoCate(rows, 'initiateCategory')
  // Lets the test decide when the service answers: after the tab has been clicked.
  let tell = () => {}
  vi.spyOn(serviceApi.todoCenterCache, 'categoryInitiate').mockReturnValue(
    new Promise<void>(done => (tell = done)),
  )
  const page = mount(InitiatedList, {
    props: { keywords: '', isShown: true },
    global: { stubs: { TodoList: true } },
  })
  const tab = (name: string) => page.findAll('[role="tab"]').find(found => found.text().includes(name))
  // The tabs come from the rows stored above, since the service has not answered yet.
  await vi.waitFor(() => expect(tab('报销')).toBeDefined())
  await tab('报销')!.trigger('click')
  tell()
  await flushPromises()
  // Real time for the reading that follows the answer, so that the check below does not look too
  // early.
  await new Promise(done => setTimeout(done, 20))
  expect(tab('报销')!.attributes('aria-selected')).toBe('true')
  page.unmount()
  database.close()
})
