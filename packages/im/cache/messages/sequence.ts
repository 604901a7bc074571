import { BaseList } from '#im/client'
import type { IMMessage } from './message'

const compare = (one: IMMessage, other: IMMessage) =>
  one.dateline - other.dateline || one.sessionVersion - other.sessionVersion

/**
 * Messages in the order of their time. A new one finds its place without sorting the others; one that is set again
 * moves when its time has changed.
 */
export class MessageSequence extends BaseList<IMMessage> {
  override set(id: string, message: IMMessage): IMMessage | undefined {
    if (!id || !message) return
    this.place(id, message)
    return message
  }

  /** Whether the list holds something else now, or in another order. */
  place(id: string, message: IMMessage): boolean {
    const present = this.list.get(id)
    const position = present ? this.array.lastIndexOf(present) : -1
    if (present === message && this.isInOrder(position)) return false
    if (position >= 0) this.array.splice(position, 1)
    this.list.set(id, message)
    this.array.splice(this.placeOf(message), 0, message)
    this.length = this.array.length
    return true
  }

  /** Far quicker than one by one. */
  removeAll(messages: readonly IMMessage[]): void {
    if (!messages.length) return
    const removed = new Set(messages)
    for (const [id, message] of this.list) if (removed.has(message)) this.list.delete(id)
    let kept = 0
    for (const message of this.array) if (!removed.has(message)) this.array[kept++] = message
    this.length = this.array.length = kept
  }

  private isInOrder(position: number): boolean {
    const [before, message, after] = [position - 1, position, position + 1].map(place => this.array[place])
    if (!message) return false
    return (!before || compare(before, message) <= 0) && (!after || compare(message, after) <= 0)
  }

  /** Behind all that are not later. Most messages come last. */
  private placeOf(message: IMMessage): number {
    let [first, end] = [0, this.array.length]
    const last = this.array[end - 1]
    if (!last || compare(last, message) <= 0) return end
    while (first < end) {
      const middle = (first + end) >> 1
      if (compare(this.array[middle]!, message) <= 0) first = middle + 1
      else end = middle
    }
    return first
  }
}
