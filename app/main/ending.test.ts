import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createEnding } from '#main/ending'
import { Emitter } from '#runtime/emitter'

let steps: string[]
let isListening: boolean
let open: number
let windows: Emitter<{ allClosed: [] }>
const closeWindows = () => {
  steps.push('windows')
  open = 0
  windows.emit('allClosed')
}

const logger = new Proxy({}, { get: () => () => {} })
function start(closeAll = async () => void steps.push('files')) {
  const ending = createEnding({
    logger,
    windows: Object.assign(windows, { all: () => Array.from({ length: open }) }),
    windowManager: { mainWindow: { webContents: { id: 1 } }, destroyAll: closeWindows },
    bus: { isSubscribed: () => isListening, emit: (event: string) => void steps.push(event) },
    browserGone: new Promise(() => {}),
    closeAll,
    relaunch: (words: string[], isOver: boolean) =>
      void steps.push([isOver ? 'relaunch' : 'relaunch apart', ...words].join(' ')),
    exit: (code: number) => void steps.push(`exit ${code}`),
  } as unknown as Parameters<typeof createEnding>[0])
  ending.before('damaged', () => {
    throw new Error('step')
  })
  ending.before('shortcuts', () => void steps.push('shortcuts'))
  ending.after('update', () => void steps.push('update'))
  return ending
}

beforeEach(() => {
  vi.useFakeTimers()
  steps = []
  isListening = false
  open = 2
  windows = new Emitter()
})
afterEach(() => vi.useRealTimers())

it('ends once, with every step', async () => {
  const ending = start()
  await Promise.all([ending.quit(), ending.quit()])
  expect(steps).toEqual(['shortcuts', 'windows', 'files', 'update', 'exit 0'])
})

it('lets the main page sign out and close the windows, and waits five seconds at most', async () => {
  isListening = true
  const quitting = start().quit()
  await vi.advanceTimersByTimeAsync(1000)
  expect(steps).toEqual(['shortcuts', 'app-before-quit'])
  closeWindows()
  await quitting
  expect(steps.slice(2)).toEqual(['windows', 'files', 'update', 'exit 0'])

  open = 1
  const silent = start().quit()
  await vi.advanceTimersByTimeAsync(4000)
  await silent
  expect(steps.slice(-4)).toEqual(['app-before-quit', 'files', 'update', 'exit 0'])

  steps = []
  const hanging = start(() => new Promise(() => {})).quit()
  await vi.advanceTimersByTimeAsync(4999)
  expect(steps).not.toContain('exit 0')
  await vi.advanceTimersByTimeAsync(1)
  await hanging
  expect(steps.at(-1)).toBe('exit 0')
})

it('begins anew for a start that came while it was ending', async () => {
  const ending = start()
  const quitting = ending.quit()
  ending.comeBack('zeq://chat/1')
  await quitting
  expect(steps.slice(-2)).toEqual(['relaunch zeq://chat/1', 'exit 0'])
})

it('starts one new client for several requests', async () => {
  isListening = true
  const ending = start()
  const requests = [ending.quitAndRelaunch(), ending.quitAndRelaunch()]
  await vi.advanceTimersByTimeAsync(200)
  await Promise.all(requests)
  expect(steps).toEqual(['shortcuts', 'windows', 'files', 'relaunch', 'exit 0'])

  // what still holds the profile must not wait for who needs it
  const hanging = start(() => new Promise(() => {})).quitAndRelaunch()
  await vi.advanceTimersByTimeAsync(5200)
  await hanging
  expect(steps.slice(-2)).toEqual(['relaunch apart', 'exit 0'])
})
