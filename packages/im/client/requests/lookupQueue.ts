import type { Clock } from '#common/clock'
import { RetryScheduler } from '#common/retryScheduler'
import { lastingRefusal } from '#http/serviceError'

const FAILED = 'lookups'
const LONGEST_PAUSE = 60_000

interface Rules<Lookup> {
  clock: Clock
  /** Milliseconds without a further lookup after which all that wait are sent. */
  pause: number
  /** So many are sent at once, without a pause. */
  limit: number
  send: (lookups: Map<string, Lookup>) => void
}

/** Collects lookups by id, so that one request serves many. Those that come while it is under way wait anew. */
export class LookupQueue<Lookup> {
  private waiting = new Map<string, Lookup>()
  private cancelPause = () => {}
  private readonly isRefused = lastingRefusal()

  private readonly scheduler: RetryScheduler

  constructor(private readonly rules: Rules<Lookup>) {
    this.scheduler = new RetryScheduler(rules.clock)
  }

  get length(): number {
    return this.waiting.size
  }

  /** False when a lookup of the same id waits already: that one stays. */
  add(id: string, lookup: Lookup): boolean {
    if (this.waiting.has(id)) return false
    this.waiting.set(id, lookup)
    this.cancelPause()
    if (this.length >= this.rules.limit) this.sendNow()
    else this.cancelPause = this.rules.clock.after(this.rules.pause, () => this.sendNow())
    return true
  }

  /**
   * Puts back what failed. It goes out with the next lookups, or else after ever longer pauses, and not for ever where
   * the service refuses it.
   */
  putBack(lookups: Iterable<[string, Lookup]>, reason?: unknown): void {
    if (this.isRefused(reason)) return
    for (const [id, lookup] of lookups) if (!this.waiting.has(id)) this.waiting.set(id, lookup)
    if (this.scheduler.events.has(FAILED)) return
    this.scheduler.registTimeoutHandler({
      event: FAILED,
      maxRetryInterval: LONGEST_PAUSE,
      retryMethod: grow => {
        grow()
        if (this.length) this.sendNow()
        else this.scheduler.unRegistTimeoutHandler(FAILED)
      },
    })
  }

  /** Forgets whatever waits. */
  clear(): void {
    this.cancelPause()
    this.scheduler.unRegistTimeoutHandler(FAILED)
    this.waiting.clear()
  }

  sendNow(): void {
    this.cancelPause()
    if (!this.length) return
    const lookups = this.waiting
    this.waiting = new Map()
    this.rules.send(lookups)
  }
}

/** Answers every lookup. One whose callback fails does not keep the others from theirs. */
export function answerAll<Lookup>(
  lookups: Map<string, Lookup>,
  answer: (lookup: Lookup, id: string) => void,
  reportError: (err: unknown) => void,
): void {
  for (const [id, lookup] of lookups) {
    try {
      answer(lookup, id)
    } catch (err) {
      reportError(err)
    }
  }
}
