import { RetryMode, type RetryScheduler } from '#common/retryScheduler'

/** Repeats a request after half a second, later after half a minute, and from there again; never without a network. */
export function askAgain(scheduler: RetryScheduler, event: string, ask: () => Promise<void>) {
  if (scheduler.events.has(event)) return
  scheduler.registTimeoutHandler({
    event,
    retryMethod(done) {
      done()
      void ask()
    },
    retryInterval: 500,
    maxRetryInterval: 60_000,
    mode: RetryMode.EXPONENTIAL,
    backoffFactor: 1,
  })
}
