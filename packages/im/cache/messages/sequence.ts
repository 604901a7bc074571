import { BaseList } from '#im/client'
import type { IMNotifyMessage } from '../notifications/notifyMessage'
import type { IMMessage } from './message'

type Numbered = Pick<IMMessage, 'dateline' | 'sessionVersion'>

export const compare = (one: Numbered, other: Numbered): number =>
  one.dateline - other.dateline || one.sessionVersion - other.sessionVersion

/** Notifications go by an id of their own. */
export const keyOf = (message: IMMessage): string =>
  (message as Partial<IMNotifyMessage>).notifyId || message.id

/** Messages in the order of their time. One that is set again moves when its time has changed. */
export class MessageSequence extends BaseList<IMMessage> {
  override set(id: string, message: IMMessage): IMMessage | undefined {
    return this.setInOrder(id, message, compare)
  }

  /** Far quicker than one by one. */
  removeAll(messages: readonly IMMessage[]): void {
    if (!messages.length) return
    const removed = new Set(messages)
    for (const message of removed) this.list.delete(keyOf(message))
    let kept = 0
    for (const message of this.array) if (!removed.has(message)) this.array[kept++] = message
    this.length = this.array.length = kept
  }
}
