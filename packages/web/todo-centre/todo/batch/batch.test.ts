/*
 * Checks useTodoBatch against a test cache, and in the last test with the real dialogs in the
 * document and only the two service calls replaced. The list is the shared ref `rows`, which
 * outlives a test, so each test begins with fill.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, shallowRef } from 'vue'
import { serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import type { IMTodo } from '#im/cache/todos/todo'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore } from '#web/base'
import { useTodoBatch } from './useTodoBatch'

const { todoCenter } = serviceApi
const finished = vi.fn()
const rows = shallowRef<IMTodo[]>([])
let batch: ReturnType<typeof useTodoBatch>

beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  createTestCache()
  finished.mockClear()
  // The result dialog is put into this container. A fresh body also removes the toasts and dialogs
  // of the test before.
  document.body.innerHTML = '<div class="KW-container"></div>'
  batch = useTodoBatch(() => rows.value, finished)
})
afterEach(() => void vi.restoreAllMocks())

const fill = (count: number) => {
  rows.value = Array.from({ length: count }, (_, n) => {
    const buttons = [{ callBackExecType: n ? 'agree' : 'reject' }]
    return KWIMCache.getTodoManager().updateCache({
      id: `t${n}`,
      title: `待办${n}`,
      createTsLong: n,
      buttons,
    })!
  })
}
const ticked = () => rows.value.filter(({ select }) => select).length

test('takes no more than the service does at once', () => {
  // Of 502 rows t0 to t499 are ticked. isSelectAll is true all the same, because 500 is as many as
  // one request takes.
  fill(502)
  batch.multiClick()
  batch.selectAllClick()
  expect([ticked(), batch.isSelectAll.value]).toEqual([500, true])
  expect(document.body.textContent).toContain('最多批量处理500条')
  // The batch is full, so t501 is refused; unticking t3 leaves 499 and makes room for it.
  batch.todoSelect('t501')
  expect([rows.value[501]!.select, ticked()]).toEqual([false, 500])
  batch.todoSelect('t3')
  batch.todoSelect('t501')
  expect([rows.value[501]!.select, rows.value[3]!.select]).toEqual([true, false])
  batch.multiClick()
  expect([ticked(), batch.selectedConut.value]).toEqual([0, 0])
})

test('lets go of what has left the list', async () => {
  fill(3)
  batch.multiClick()
  batch.selectAllClick()
  const [first, ...others] = rows.value
  rows.value = others
  // The watcher on the rows runs only with the next tick. Then two of two are chosen, so
  // isSelectAll stays true.
  await nextTick()
  expect([batch.selectedConut.value, batch.isSelectAll.value, first!.select]).toEqual([2, true, false])
})

test('goes on when the list changes, and says how each of them ended', async () => {
  fill(3)
  batch.multiClick()
  batch.selectAllClick()
  const approve = vi
    .spyOn(todoCenter, 'approveBatchByItems')
    .mockResolvedValue({ flag: 0, result: { requestId: 'r' } })
  // The outcome stays open until `end` is called, so that the reset below falls into the time when
  // the batch is under way.
  let end = (_result: object) => {}
  vi.spyOn(todoCenter, 'getApproveResult').mockReturnValue(new Promise(done => (end = done as typeof end)))

  batch.approveClick(true)
  document.querySelector<HTMLElement>('.confirm-wrapper .theme-btn')!.click()
  await flushPromises()
  document
    .querySelector('.todo-approve-dialog form')!
    .dispatchEvent(new Event('submit', { cancelable: true }))
  await flushPromises()
  expect(approve.mock.lastCall).toMatchObject([{ primaryIds: ['t0', 't1', 't2'], signMode: 'HISTORY' }])

  // Empties the selection, but the total still says 3, since the running batch has a map of its
  // own.
  batch.reset()
  expect([batch.isApproving.value, batch.total.value, finished.mock.calls.length]).toEqual([true, 3, 0])
  const result = { is_finish: true, success: { t0: {}, t1: {} }, fail: { t2: { message: '预算已用完' } } }
  end({ flag: 0, result })
  await vi.waitFor(() => expect(finished).toHaveBeenCalledOnce())
  await flushPromises()
  expect(batch.isApproving.value).toBe(false)
  // The title of t2 comes from the map that was sent; the selection has been empty since the
  // reset.
  expect(document.querySelector('.todo-result-dialog')!.textContent).toMatch(/待办2\s+预算已用完/)
})
