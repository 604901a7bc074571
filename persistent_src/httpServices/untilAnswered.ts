import { type Clock, systemClock } from '#common/clock'
import { type RetryPlan, RetryScheduler } from '#common/retryScheduler'
import { type ServiceError, lastingRefusal } from './serviceError'

/** So long the pauses become, and then stay: they have grown to it after so many failures. */
const LONGEST = 60_000
const GROWN = 7
/** An answer in which something is wrong may be whole the next time. So often it is asked for. */
const MOST_ANSWERS = 5

interface Callbacks {
  success?: (...answer: never[]) => void
  /** Hears of every failure, as long as somebody waits. */
  error?: (...reason: never[]) => void
}

interface Patience {
  /** For the log. */
  event: string
  /** Whether somebody still waits for the answer. */
  isWanted?: () => boolean
  /** Begins with each question. What it returns says whether its answer is out of date, and counts as none. */
  watch?: () => () => boolean
  clock?: Clock
}

/**
 * Begins an operation again until it succeeds, the service refuses it for good or nobody waits for it: after longer and
 * longer pauses, and never without a network. It has failed, too, when `success` throws and the operation tells `error`
 * of it.
 */
export function untilAnswered<Options extends Callbacks>(
  operation: (options: Options) => void,
  options: Options,
  { event, isWanted = () => true, watch = () => () => false, clock = systemClock }: Patience,
): void {
  const scheduler = new RetryScheduler(clock)
  const stop = () => scheduler.unRegistTimeoutHandler(event)
  let isAsking = false
  let failures = 0
  let answers = 0
  const isRefused = lastingRefusal()

  function ask(grow = () => {}) {
    if (!isWanted()) return stop()
    if (isAsking) return
    isAsking = true
    const isOutdated = watch()

    /** Says whether somebody still waits. */
    function askLater(isFinal = false): boolean {
      isAsking = false
      const isHeard = isWanted()
      if (!isHeard || isFinal) {
        stop()
        return isHeard
      }
      grow()
      if (++failures === GROWN) plan.retryInterval = LONGEST
      if (!scheduler.events.has(event)) scheduler.registTimeoutHandler(plan)
      return true
    }
    operation({
      ...options,
      success(...answer: never[]) {
        if (isOutdated()) return void askLater()
        answers++
        options.success?.(...answer)
        stop()
      },
      error(...reason: never[]) {
        const isOver = answers === MOST_ANSWERS || isRefused(reason[0])
        if (askLater(isOver)) options.error?.(...reason)
      },
    })
  }

  const plan: RetryPlan = { event, retryMethod: ask, maxRetryInterval: LONGEST }
  ask()
}

/** The same for what says itself whether it is done, or what the service has said instead. */
export function untilDone(attempt: () => Promise<boolean | ServiceError>, patience: Patience): void {
  untilAnswered(
    ({ success, error }: { success: () => void; error: (reason: unknown) => void }) =>
      void attempt().then(end => (end === true ? success() : error(end)), error),
    { success() {}, error() {} },
    patience,
  )
}
