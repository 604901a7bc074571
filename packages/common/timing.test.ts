/*
 * Checks the helpers that wait, repeat or remember. Most tests move a `FakeClock` by hand, so half
 * an hour passes at once and a call can be pinned to its millisecond; work falls due inside
 * `advance`, which runs it before returning.
 */
import { expect, it, vi } from 'vitest'
import { debounceCall, memoizeWithTtl, throttleCall } from './calls'
import { CountDown } from './countDown'
import { $eventbus } from './eventbus'
import { type RetryPlan, RetryScheduler } from './retryScheduler'
import { FakeClock } from './testing/fakeClock'

it('debounces to the last call, or to the first', () => {
  const clock = new FakeClock()
  const [last, first] = [vi.fn(), vi.fn()]
  const both = [debounceCall(last, 500, false, clock), debounceCall(first, 500, true, clock)]
  for (const value of [1, 2, 3]) {
    both.forEach(call => call(value))
    clock.advance(400)
  }
  // The calls came at 0, 400 and 800 ms, each too soon after the one before. Now it is 1300, 500
  // ms after the third: `last` gets its 3, and `first` may be called again.
  clock.advance(100)
  both.forEach(call => call(4))
  clock.advance(500)
  expect(last.mock.calls).toEqual([[3], [4]])
  expect(first.mock.calls).toEqual([[1], [4]])
})

it('throttles a burst to its first call and one at the end of the pause', () => {
  const clock = new FakeClock()
  const fn = vi.fn()
  const call = throttleCall(fn, 1000, clock)
  const burst = () => Array.from({ length: 10 }, call)
  burst()
  clock.advance(999)
  expect(fn).toHaveBeenCalledTimes(1)
  clock.advance(1)
  expect(fn).toHaveBeenCalledTimes(2)
  burst()
  clock.advance(5000)
  // The second burst fell into the pause after the call at 1000 ms, so it adds one call at the end
  // and none at once.
  expect(fn).toHaveBeenCalledTimes(3)
  call()
  expect(fn).toHaveBeenCalledTimes(4)
})

it('shares a running call and its last good result', async () => {
  const clock = new FakeClock()
  const results: unknown[] = [{ code: 5 }, { code: 0 }, new Error('refused')]
  const fn = vi.fn(async () => {
    if (!results.length) throw new Error('down')
    return results.shift()
  })
  // Wrapped anew for each call: the running call and the result must be found by `fn`, not by the
  // wrapper.
  const call = () => memoizeWithTtl(fn, 1000, { clock })()
  expect(await Promise.all([call(), call()])).toEqual([{ code: 5 }, { code: 5 }])
  expect([await call(), await call()]).toEqual([{ code: 0 }, { code: 0 }])
  expect(fn).toHaveBeenCalledTimes(2)
  clock.advance(1000)
  expect(await call()).toBeInstanceOf(Error)
  // The results are used up and `fn` throws, so the last good one comes back although its time is
  // over. The `Error` before was handed on but did not replace it.
  expect(await call()).toEqual({ code: 0 })
})

it('calls again after a function that threw at once', async () => {
  const fn = vi
    .fn(() => 1)
    .mockImplementationOnce(() => {
      throw new Error('not yet')
    })
  const call = memoizeWithTtl(fn)
  // The throw has to arrive as a rejection, and the failed call must not be kept.
  await expect(call()).rejects.toThrow('not yet')
  expect(await call()).toBe(1)
})

// These are times since the start. The gaps of the second plan are 500, 1000, 2000, 500 and 2000
// ms, none above its maximum; those of the third are 500, 500, 1000 and 1500.
it.each([
  [{ mode: 1 }, [500, 1000, 1500, 2000]],
  [{ mode: 2, maxRetryInterval: 2000 }, [500, 1500, 3500, 4000, 6000]],
  [{ mode: 3, backoffFactor: 9 }, [500, 1000, 2000, 3500]],
] satisfies [Partial<RetryPlan>, number[]][])('tries again by the plan %j', (plan, times) => {
  const clock = new FakeClock(0)
  const tried: number[] = []
  const scheduler = new RetryScheduler(clock, () => true)
  scheduler.registTimeoutHandler({
    ...plan,
    event: 'x',
    retryMethod: done => {
      tried.push(clock.now())
      done()
    },
  })
  clock.advance(times.at(-1) ?? 0)
  expect(tried).toEqual(times)
  scheduler.unRegistTimeoutHandler('x')
  clock.advance(60_000)
  expect(tried).toEqual(times)
})

it('skips tries without a network and gives up after the last one', () => {
  const clock = new FakeClock()
  let online = false
  const [retryMethod, maxRetryMethod] = [vi.fn((done: () => void) => done()), vi.fn()]
  const scheduler = new RetryScheduler(clock, () => online)
  scheduler.registTimeoutHandler({ event: 'x', mode: 1, maxRetryCount: 2, retryMethod, maxRetryMethod })
  clock.advance(5000)
  expect(retryMethod).not.toHaveBeenCalled()
  // The tries missed offline have not used up the count of two.
  online = true
  clock.advance(5000)
  expect(retryMethod).toHaveBeenCalledTimes(2)
  expect(maxRetryMethod).toHaveBeenCalledTimes(1)
})

it('closes a page after half an hour in the background, unless it comes back', () => {
  const clock = new FakeClock()
  const closed = vi.fn()
  $eventbus.$on('onDestroyComponent', closed)
  const countDown = new CountDown(clock)
  countDown.startCountDown('Library')
  clock.advance(1_700_000)
  countDown.clearTimerTask()
  clock.advance(1_700_000)
  expect(closed).not.toHaveBeenCalled()
  countDown.startCountDown('Library')
  countDown.startCountDown('Schedule')
  // The full 1,800,000 ms pass only here; the first count was stopped at 1,700,000.
  clock.advance(1_800_000)
  expect(closed.mock.calls).toEqual([['Library']])
})
