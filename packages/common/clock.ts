/** Time, handed in so that tests need not wait for it. */
export interface Clock {
  /** Milliseconds since 1970. */
  now(): number
  /** Calls back once, after `delay` ms. What it returns cancels the call. */
  after(delay: number, run: () => void): () => void
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(delay, run) {
    const timer = setTimeout(run, delay)
    return () => clearTimeout(timer)
  },
}

/** Calls back every `period` ms until the returned function is called. */
export function repeat(clock: Clock, period: number, run: () => void): () => void {
  let cancel = () => {}
  const plan = () => {
    cancel = clock.after(period, () => {
      plan()
      run()
    })
  }
  plan()
  return () => cancel()
}
