import { type Clock, systemClock } from './clock'

/**
 * Runs `fn` once calls have paused for `wait` ms, with the arguments of the last one. With `leading` it runs
 * at the first call instead, and the others of the row are dropped.
 */
export function debounceCall<This, Arguments extends unknown[]>(
  fn: (this: This, ...values: Arguments) => void,
  wait = 500,
  leading = false,
  clock: Clock = systemClock,
) {
  let cancel: (() => void) | undefined
  return function (this: This, ...values: Arguments) {
    const isFirst = !cancel
    cancel?.()
    cancel = clock.after(wait, () => {
      cancel = undefined
      if (!leading) fn.apply(this, values)
    })
    if (leading && isFirst) fn.apply(this, values)
  }
}

/**
 * Runs `fn` at the first call and then rests for `wait` ms. Calls of that time run it once more when it ends,
 * and it rests again.
 */
export function throttleCall(fn: () => void, wait: number, clock: Clock = systemClock) {
  let isResting = false
  let isWanted = false
  return function call() {
    isWanted = isResting
    if (isResting) return
    isResting = true
    clock.after(wait, () => {
      isResting = false
      if (isWanted) call()
    })
    fn()
  }
}

/** Results of the service that say themselves that they are no good. */
function isGood(result: unknown) {
  if (result instanceof Error) return false
  if (typeof result !== 'object' || result === null) return true
  const { success, ok, code, status } = result as Record<string, unknown>
  if (success === false || ok === false) return false
  if (typeof code === 'number' && code !== 0 && code !== 200) return false
  return !(typeof status === 'number' && status >= 400)
}

interface MemoizeOptions<Result> {
  shouldCacheResult?: (result: Result) => boolean
  clock?: Clock
}

interface Memory {
  running?: Promise<unknown>
  good?: { result: unknown; at: number }
}

const memories = new WeakMap<object, Memory>()

/**
 * Shares a running call among its callers, and its good result for as long as `interval` says. When a call
 * throws, the last good result stands in. The memory belongs to `fn`: wrapped again, it goes on.
 */
export function memoizeWithTtl<Arguments extends unknown[], Result>(
  fn: (...values: Arguments) => Promise<Result> | Result,
  interval = 3_600_000,
  { shouldCacheResult = isGood, clock = systemClock }: MemoizeOptions<Result> = {},
) {
  const memory = memories.get(fn) ?? {}
  memories.set(fn, memory)

  async function run(values: Arguments) {
    try {
      const result = await fn(...values)
      if (shouldCacheResult(result)) memory.good = { result, at: clock.now() }
      return result
    } catch (error) {
      if (memory.good) return memory.good.result as Result
      throw error
    }
  }

  return async (...values: Arguments): Promise<Result> => {
    const { running, good } = memory
    if (!running && good && Math.abs(clock.now() - good.at) < interval) return good.result as Result
    memory.running ??= run(values).finally(() => (memory.running = undefined))
    return memory.running as Promise<Result>
  }
}
