import { expect, it, vi } from 'vitest'
import { debounceCall, memoizeWithTtl, throttleCall } from './calls'
import { CountDown } from './countDown'
import { $eventbus } from './eventbus'
import { type RetryPlan, RetryScheduler } from './retryScheduler'
import { overtaking } from './overtaking'
import { untilAnswered } from './untilAnswered'
import { FakeClock } from './testing/fakeClock'

it('debounces to the last call, or to the first', () => {
  const clock = new FakeClock()
  const [last, first] = [vi.fn(), vi.fn()]
  const both = [debounceCall(last, 500, false, clock), debounceCall(first, 500, true, clock)]
  for (const value of [1, 2, 3]) {
    both.forEach(call => call(value))
    clock.advance(400)
  }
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
  const call = () => memoizeWithTtl(fn, 1000, { clock })()
  expect(await Promise.all([call(), call()])).toEqual([{ code: 5 }, { code: 5 }])
  expect([await call(), await call()]).toEqual([{ code: 0 }, { code: 0 }])
  expect(fn).toHaveBeenCalledTimes(2)
  clock.advance(1000)
  expect(await call()).toBeInstanceOf(Error)
  expect(await call()).toEqual({ code: 0 })
})

it('calls again after a function that threw at once', async () => {
  const fn = vi
    .fn(() => 1)
    .mockImplementationOnce(() => {
      throw new Error('not yet')
    })
  const call = memoizeWithTtl(fn)
  await expect(call()).rejects.toThrow('not yet')
  expect(await call()).toBe(1)
})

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
  clock.advance(1_800_000)
  expect(closed.mock.calls).toEqual([['Library']])
})

it('asks until there is an answer, one question at a time, and ever less often', () => {
  const clock = new FakeClock(0)
  const asked: { at: number; success: (answer: string) => void; error: (reason: string) => void }[] = []
  const [success, error] = [vi.fn(), vi.fn()]
  let isWanted = true
  const ask = (options: Omit<(typeof asked)[number], 'at'>) =>
    void asked.push({ at: clock.now(), ...options })
  const begin = () => untilAnswered(ask, { success, error }, { event: 'x', clock, isWanted: () => isWanted })
  begin()
  clock.advance(4000)
  expect(asked).toHaveLength(1)
  while (asked.length < 12) {
    asked.at(-1)!.error('503')
    while (asked.length === error.mock.calls.length) clock.advance(500)
  }
  const pauses = asked.slice(1).map(({ at }, n) => (at - asked[n]!.at) / 1000)
  expect(pauses).toEqual([4.5, 1, 2, 4, 8, 16, 32, 60, 60, 60, 60])
  asked.at(-1)!.success('yes')
  clock.advance(100_000)
  expect([asked.length, success.mock.calls, error.mock.calls.length]).toEqual([12, [['yes']], 11])

  begin()
  asked.at(-1)!.error('503')
  isWanted = false
  clock.advance(100_000)
  expect(asked).toHaveLength(13)
})

it('asks again for an answer that cannot be taken in, and not for ever', () => {
  const clock = new FakeClock(0)
  const error = vi.fn()
  const success = vi.fn(() => {
    throw new Error('no list')
  })
  function ask(options: { success: () => void; error: (reason: unknown) => void }) {
    try {
      options.success()
    } catch (reason) {
      options.error(reason)
    }
  }
  untilAnswered(ask, { success, error }, { event: 'x', clock })
  clock.advance(3000)
  expect(success).toHaveBeenCalledTimes(3)
  clock.advance(1_000_000)
  expect([success, error].map(({ mock }) => mock.calls.length)).toEqual([5, 5])
})

it('asks less and less often while every answer is out of date when it comes', () => {
  const clock = new FakeClock(0)
  const [success, error, changes] = [vi.fn(), vi.fn(), overtaking()]
  let asked = 0
  function ask({ success: answer }: { success: (count: number) => void }) {
    clock.after(100, () => answer(++asked))
  }
  untilAnswered(ask, { success, error }, { event: 'x', clock, watch: changes.watch('group') })
  for (let at = 0; at < 20_000; at += 50) {
    changes.note('group')
    clock.advance(50)
  }
  expect([asked, success.mock.calls]).toEqual([6, []])
  changes.note('another')
  clock.advance(20_000)
  expect([success.mock.calls, error.mock.calls]).toEqual([[[7]], []])
})
