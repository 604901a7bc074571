import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createGrowl } from '#preload/growl'
import type { Messaging } from '#preload/bridge'

const heard = new Map<string, (event: unknown, told: object) => void>()
const asked = vi.fn<(channel: string, ...args: unknown[]) => Promise<unknown>>()
const playSound = vi.fn<() => void>()
const messaging = {
  on: (channel: string, listener: () => void) => void heard.set(channel, listener),
  invoke: asked,
} as unknown as Messaging
const growl = createGrowl({ messaging, logger: { info() {}, error() {} }, playSound })
const shown = () => asked.mock.calls.filter(([channel]) => channel === 'notification.custom.show')

beforeEach(() => {
  vi.useFakeTimers()
  asked.mockImplementation(async () => ({ supported: false, enabled: true }))
})
afterEach(() => {
  vi.useRealTimers()
  vi.clearAllMocks()
})

it('runs the handler of the notice that was clicked, and makes one sound for a burst', async () => {
  const onclick = vi.fn<(event: object) => void>()
  growl({ title: 'a', message: 'a', silent: false, onclick })
  await vi.advanceTimersByTimeAsync(100)
  growl({ title: 'b', message: 'b', silent: false })
  growl({ title: 'quiet', message: 'c' })
  growl({ title: 'no text', message: '' })
  await vi.advanceTimersByTimeAsync(1000)
  expect(playSound).toHaveBeenCalledOnce()
  const ids = shown().map(([, request]) => (request as { callbackId: string }).callbackId)
  expect(ids).toEqual([expect.stringMatching(/^custom-notification-\d+-1$/), '', ''])
  const click = { callbackId: ids[0], data: 5 }
  heard.get('notification.custom.callback')!(undefined, click)
  heard.get('notification.custom.callback')!(undefined, click)
  expect(onclick.mock.calls).toEqual([[{ currentTarget: { data: 5 } }]])
})

it('is silent where the user has switched notices off, and shows them where nobody can say', async () => {
  asked.mockResolvedValue({ supported: true, enabled: false })
  growl({ title: 'a', message: 'a', silent: false })
  await vi.advanceTimersByTimeAsync(1000)
  expect([shown().length, playSound.mock.calls.length]).toEqual([0, 0])
  asked.mockImplementation(async channel => {
    if (channel === 'notification.getStatus') throw new Error('no answer')
  })
  growl({ title: 'a', message: 'a' })
  await vi.advanceTimersByTimeAsync(1000)
  expect(shown()).toHaveLength(1)
})
