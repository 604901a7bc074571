import type { Clock } from '#common/clock'
import { lastingRefusal } from '#http/serviceError'
import { untilDone } from '#http/untilAnswered'

/** In ms, before what has failed is asked for again. After that the pauses grow. */
const FIRST_PAUSE = 500

interface Rules<Lookup> {
  clock: Clock
  /** Milliseconds without a further lookup after which all that wait are sent. */
  pause: number
  /** So many are sent at once, without a pause. */
  limit: number
  /** Rejects where they are to be sent again. */
  send: (lookups: Map<string, Lookup>) => void | Promise<void>
}

interface Entry<Lookup> {
  id: string
  lookup: Lookup
  isRefused: (reason: unknown) => boolean
}

/**
 * Collects lookups by id, so that one request serves many. Those that come while it is under way wait anew. What fails is
 * sent again until the service has answered it or keeps refusing it, and apart from what is new: neither holds up the other.
 */
export class LookupQueue<Lookup> {
  private waiting = new Map<string, Entry<Lookup>>()
  private failed = new Map<string, Entry<Lookup>>()
  private cancelPause = () => {}
  private isRepeating = false

  constructor(private readonly rules: Rules<Lookup>) {}

  get length(): number {
    return this.waiting.size + this.failed.size
  }

  /** False when a lookup of the same id waits already: that one stays. */
  add(id: string, lookup: Lookup): boolean {
    if (this.waiting.has(id) || this.failed.has(id)) return false
    this.waiting.set(id, { id, lookup, isRefused: lastingRefusal() })
    this.cancelPause()
    if (this.waiting.size >= this.rules.limit) void this.sendWaiting()
    else this.cancelPause = this.rules.clock.after(this.rules.pause, () => void this.sendWaiting())
    return true
  }

  /** Forgets whatever waits. */
  clear(): void {
    this.cancelPause()
    this.waiting.clear()
    this.failed.clear()
  }

  /** Also what has failed, without its pause. */
  sendNow(): void {
    void this.sendWaiting()
    void this.sendFailed()
  }

  /** A service that answers what is new is asked for the rest at once. */
  private async sendWaiting(): Promise<void> {
    this.cancelPause()
    const entries = [...this.waiting.values()]
    this.waiting.clear()
    if (entries.length && (await this.send(entries))) await this.sendFailed()
  }

  /** Whether any of it was answered. */
  private async sendFailed(): Promise<boolean> {
    const entries = [...this.failed.values()]
    this.failed.clear()
    const sent: Promise<boolean>[] = []
    while (entries.length) sent.push(this.send(entries.splice(0, this.rules.limit)))
    return (await Promise.all(sent)).includes(true)
  }

  /** Whether it was answered. */
  private async send(entries: Entry<Lookup>[]): Promise<boolean> {
    const sending = this.rules.send(new Map(entries.map(({ id, lookup }) => [id, lookup])))
    try {
      await sending
      return true
    } catch (reason) {
      for (const entry of entries) {
        if (!entry.isRefused(reason) && !this.waiting.has(entry.id)) this.failed.set(entry.id, entry)
      }
      this.repeat()
      return false
    }
  }

  private repeat(): void {
    if (this.isRepeating || !this.failed.size) return
    this.isRepeating = true
    const { clock } = this.rules
    /** A service that has answered some of it is asked for the rest as soon as at first. */
    const attempt = async () => {
      const isAnswered = await this.sendFailed()
      if (this.failed.size && !isAnswered) return false
      this.isRepeating = false
      this.repeat()
      return true
    }
    clock.after(FIRST_PAUSE, () => untilDone(attempt, { event: 'lookups', clock }))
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
