import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { fakeShell } from '#common/testing/fakeShell'
import type { ProcessInfoRow, ProcessUsage } from '#constant/records'
import { durationText } from '../perf-report/durationText'
import { mergeUsage, type ProcessRow, toRows, totalsOf } from './processRow'
import { useProcessTools } from './useProcessTools'

const info = (pid: number, more: Partial<ProcessInfoRow>): ProcessInfoRow => ({
  pid,
  type: 'Tab',
  cpu: 1.26,
  memory: { workingSetSize: 1024 ** 2 },
  creationTime: 0,
  ...more,
})
const found = [
  info(1, { type: 'Browser', title: 'Main Process', processMemoryInfo: { private: 1024, shared: 512 } }),
  info(2, { title: '主窗口', virtualMemory: 3 * 1024 ** 2, webContentsId: 7 }),
  info(3, { title: '浮层视图', browserType: 8 }),
]
const usage = {
  pid: 2,
  blinkMemory: { allocated: 1, total: 1 },
  processMemoryInfo: { private: 4096, shared: 1024 },
} as ProcessUsage

it('shows every figure in megabytes, and what a page measured until it answers again', () => {
  let rows = toRows(found, [])
  expect(rows.map(row => [row.pid, row.cpu, row.physicalMemory, row.virtualMemory])).toEqual([
    [3, '1.3', '1024.0', ''],
    [2, '1.3', '1024.0', '3.0'],
    [1, '1.3', '1024.0', '1.5'],
  ])
  mergeUsage(rows[1]!, usage)
  expect(rows[1]!.virtualMemory).toBe('5.0')
  expect(totalsOf(rows)).toEqual({ physical: '3.0', virtual: '0.0', cpu: '3.9' })
  rows = toRows(found, rows)
  expect(rows[1]).toMatchObject({ blinkMemory: { total: 1 }, virtualMemory: '3.0' })
})

it('writes durations', () => {
  expect([12.4, 1000, 1500, 60_000, 7_200_000].map(durationText)).toEqual([
    '12 ms',
    '1000 ms',
    '1.50 s',
    '60.00 s',
    '120 min',
  ])
})

let shell: ReturnType<typeof fakeShell>
beforeEach(() => {
  vi.useFakeTimers()
  shell = fakeShell({ 'browser.garbageCollect': () => {}, 'browser.takeHeapSnapshot': () => {} })
  Object.assign(shell.korvane, { diagnostor: { garbageCollect: vi.fn() } })
  vi.stubGlobal('korvane', shell.korvane)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('records what it says that it records, also after a double click', async () => {
  const begun: (() => void)[] = []
  const done: string[] = []
  shell = fakeShell({
    'browser.startProfiling': () => new Promise<void>(go => begun.push(go)),
    'browser.stopProfiling': () => void done.push('stopped'),
  })
  vi.stubGlobal('korvane', shell.korvane)
  const scope = effectScope()
  const tools = scope.run(() => useProcessTools(ref([])))!
  void tools.toggleRecording({ detail: 1 })
  void tools.toggleRecording({ detail: 2 })
  void tools.toggleRecording({ detail: 1 })
  expect([begun.length, tools.isRecording.value]).toEqual([1, false])
  begun[0]!()
  await vi.advanceTimersByTimeAsync(1)
  void tools.toggleRecording({ detail: 2 })
  expect([tools.isRecording.value, done]).toEqual([true, []])
  void tools.toggleRecording({ detail: 1 })
  await vi.advanceTimersByTimeAsync(1)
  expect([tools.isRecording.value, done]).toEqual([false, ['stopped']])
  scope.stop()
})

it('ends no process that the client needs, and lets nothing be done twice by mistake', () => {
  const rows = ref<ProcessRow[]>(toRows(found, []))
  const scope = effectScope()
  const tools = scope.run(() => useProcessTools(rows))!
  const [waiting, page, main] = rows.value as [ProcessRow, ProcessRow, ProcessRow]
  const mayEnd = [waiting, page, main].map(row => (tools.select(row), tools.canEnd.value))
  expect(mayEnd).toEqual([false, true, false])

  // What the page of another row answers late is nothing of this one.
  tools.select(page)
  tools.askDetails(page)
  shell.message('taskManager.getDetailInfoDone', [{ name: '定时器数量', content: '9' }])
  expect(tools.details.value).toHaveLength(1)
  tools.select(main)
  shell.message('taskManager.getDetailInfoDone', [{ name: '定时器数量', content: '9' }])
  expect(tools.details.value).toEqual([])

  const toggled = () => shell.calls.filter(({ name }) => name === 'browser.toggleDevTools').length
  const counts = [0, 1000, 500, 2000, 100].map(pause => {
    vi.advanceTimersByTime(pause)
    tools.toggleTools(page)
    return toggled()
  })
  expect(counts).toEqual([0, 1, 2, 2, 3])

  tools.cleanRow(main)
  expect([main, waiting, page].map(tools.isCleaned)).toEqual([true, true, false])
  vi.advanceTimersByTime(5000)
  expect(tools.isCleaned(main)).toBe(false)
  tools.cleanAll()
  vi.advanceTimersByTime(29_000)
  expect([main, page].map(tools.isCleaned)).toEqual([true, true])
  vi.advanceTimersByTime(1000)
  expect(tools.isCleaned(page)).toBe(false)
  scope.stop()
})
