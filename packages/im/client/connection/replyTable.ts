import type { Clock } from '#common/clock'
import type { ReplyCallback } from '../types'

/** How long a reply is waited for. Later ones are handled like any other packet. */
const TIMEOUT = 20_000

/** The callbacks that wait for the reply to a packet, by the user who sent it and the packet's id. */
export class ReplyTable {
  private readonly entries = new Map<string, { callback: ReplyCallback; data: unknown; time: number }>()

  constructor(private readonly clock: Clock) {}

  /** A packet that is sent again keeps its first entry. */
  register(user: string, id: string, callback: ReplyCallback, data: unknown): void {
    const key = `${user}/${id}`
    if (this.entries.has(key)) return
    const time = this.clock.now()
    this.entries.set(key, { callback, data, time })
    for (const [old, entry] of this.entries) if (time - entry.time > TIMEOUT) this.entries.delete(old)
  }

  /** Whether a callback took the packet. One that returns false leaves it to others and goes on waiting. */
  consume(user: string, packet: unknown): boolean {
    if (!this.entries.size) return false
    const id = (packet as { id?: unknown } | null)?.id
    const key = `${user}/${String(id)}`
    const entry = id ? this.entries.get(key) : undefined
    if (!entry || entry.callback(packet, entry.data) === false) return false
    this.entries.delete(key)
    return true
  }
}
