/*
 * Runs Host against a played process and checks how it puts answers together from the stream and
 * how it replaces a host that ends. The second test moves the restart timer by hand, so its steps
 * depend on their order: each end must be noticed, through a rejected call, before the clock goes
 * on.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Host } from '#runtime/desktop/host/host'
import { createNotifications } from '#runtime/desktop/host/notifications'
import { PlayedHost } from '#runtime/testing/playedHost'

// Only these two are faked, so promises and streams still run by themselves between the steps.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(() => void vi.useRealTimers())

test('reads answers whole, whatever they hold and however they come', async () => {
  // A line separator within a text ends no line.
  const text = `一\u2028二\n${'x'.repeat(300_000)}`
  const played = new PlayedHost({
    readClipboard: () => text,
    cursor: () => {
      throw new Error('no mouse')
    },
  })
  const host = new Host(played.start)
  expect((await host.call('readClipboard', { form: 'text' })) === text).toBe(true)
  await expect(host.call('cursor')).rejects.toThrow('no mouse')
  host.close()
})

test('starts again when it ends, and is told again what it was to show', async () => {
  const played = new PlayedHost({ cursor: () => sleep(1e6) })
  const start = vi.fn(played.start)
  const host = new Host(start)
  const restored = vi.fn<() => void>()
  const forget = host.keep(() => {})
  forget()
  host.keep(restored)
  const notice = createNotifications(host).show({ title: 'a', body: 'b' })
  const closed = vi.fn<() => void>()
  notice.on('closed', closed)
  await host.call('isOnBattery')
  const waiting = host.call('cursor')
  played.end()
  await expect(waiting).rejects.toThrow('has ended')
  await expect(host.call('cursor')).rejects.toThrow('not there')
  expect(start).toHaveBeenCalledTimes(1)
  // The first pause is 1000 ms. The new start then runs the kept functions, which also close the
  // open notice.
  vi.advanceTimersByTime(1000)
  expect([start, restored, closed].map(each => each.mock.calls.length)).toEqual([2, 1, 1])
  // One that never answers is started less and less often.
  const again = host.call('cursor')
  played.end()
  await expect(again).rejects.toThrow('has ended')
  vi.advanceTimersByTime(1000)
  expect(start).toHaveBeenCalledTimes(2)
  // The first end doubled the pause to 2000 ms and no answer has reset it, so only this second
  // step reaches the start.
  vi.advanceTimersByTime(1000)
  expect(start).toHaveBeenCalledTimes(3)
  // The host is marked as closed before its end is heard, so that end plans no restart.
  host.close()
  played.end()
  vi.advanceTimersByTime(1e6)
  expect(start).toHaveBeenCalledTimes(3)
})
