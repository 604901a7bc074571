/*
 * Runs named retries on a clock. Registering plans the first wait; each turn then plans its
 * successor before it tries, so the chain goes on until the event is unregistered or its count is
 * used up. Calling `done` only advances the counters: after a success the caller must unregister
 * the event.
 */
import { type Clock, systemClock } from './clock'
import { logger } from './logger'

/** How the wait grows from try to try. */
export const RetryMode = { STEADY: 1, EXPONENTIAL: 2, LINEAR: 3 } as const

export interface RetryPlan {
  event: string
  /** Tries again; it calls `done` when the try is over. */
  retryMethod: (done: () => void) => void
  /** 0 tries for ever. */
  maxRetryCount?: number
  maxRetryMethod?: () => void
  retryInterval?: number
  maxRetryInterval?: number
  mode?: (typeof RetryMode)[keyof typeof RetryMode]
  backoffFactor?: number
}

interface Schedule {
  waitCount: number
  curCount: number
  cancel: () => void
}

/**
 * Only an explicit false means offline; without a navigator the network counts as there.
 */
const hasNetwork = () => globalThis.navigator?.onLine !== false

/** Tries things again at growing intervals, by name. Each module that needs one makes its own. */
export class RetryScheduler {
  readonly events = new Map<string, Schedule>()

  constructor(
    private readonly clock: Clock = systemClock,
    private readonly isOnline = hasNetwork,
  ) {}

  registTimeoutHandler(plan: RetryPlan) {
    if (this.events.has(plan.event)) {
      logger.warn({ message: '事件已注册，未清除配置', extra: { event: plan.event } })
      this.unRegistTimeoutHandler(plan.event)
    }
    const schedule: Schedule = { waitCount: 1, curCount: 1, cancel: () => {} }
    this.events.set(plan.event, schedule)
    this.#plan(plan, schedule, plan.retryInterval ?? 500)
  }

  unRegistTimeoutHandler(event: string) {
    this.events.get(event)?.cancel()
    this.events.delete(event)
  }

  #plan(plan: RetryPlan, schedule: Schedule, wait: number) {
    schedule.cancel = this.clock.after(wait, () => this.#retry(plan, schedule))
  }

  #retry(plan: RetryPlan, schedule: Schedule) {
    const { event, maxRetryCount = 0 } = plan
    // With a maximum of 3, three finished tries raise curCount from 1 to 4, and the next turn
    // gives up. Turns spent offline, or whose try never calls `done`, are not counted. The event
    // is removed first, so maxRetryMethod may register it again.
    if (maxRetryCount > 0 && schedule.curCount > maxRetryCount) {
      this.unRegistTimeoutHandler(event)
      return plan.maxRetryMethod?.()
    }
    // Planned before the try, so that a retryMethod which unregisters its event also cancels this
    // next turn.
    this.#plan(plan, schedule, nextWait(plan, schedule))
    if (!this.isOnline()) return logger.info({ message: '浏览器掉线，跳过重试', extra: { event } })
    logger.info({ message: '浏览器联网，执行重试', extra: { event } })
    try {
      plan.retryMethod(() => {
        schedule.waitCount++
        schedule.curCount++
      })
    } catch (error) {
      logger.error({ message: '重试执行失败', extra: { event, error } })
    }
  }
}

/** A wait that has grown too long starts again from the shortest. */
function nextWait(plan: RetryPlan, schedule: Schedule) {
  const { retryInterval = 500, maxRetryInterval = 30_000, mode = 2, backoffFactor = 1 } = plan
  if (mode === RetryMode.STEADY) return retryInterval
  // By default 500 ms doubles with each finished try: 1000, 2000, up to 16000. 32000 would pass
  // the limit of 30000, so the wait falls back to 500.
  const growth =
    mode === RetryMode.LINEAR
      ? schedule.waitCount * Math.min(backoffFactor, 1)
      : (1 + backoffFactor) ** schedule.waitCount
  if (retryInterval * growth <= maxRetryInterval) return retryInterval * growth
  schedule.waitCount = 1
  return retryInterval
}
