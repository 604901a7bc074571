import { KWIMCache } from '../cache'
import type { IMMessage } from './message'
import { isFailed } from './operations'

// The user's own messages stand in the order in which he wrote them, whatever the service says later of their times.

/**
 * A new message stands below those that the user has before him, also when the clock of his computer is late. When it is
 * fast, what comes later stands below a message that does not leave.
 */
export function timeBelow(conversationId: string, written: number): number {
  const messages = KWIMCache.getMessageManager()
  const time = Math.min(written, messages.serviceNow())
  const list = messages.listOf(conversationId).getAll()
  const newest = list.findLast(message => message.sessionVersion || (message.temped && !isFailed(message)))
  return newest && newest.dateline >= time ? newest.dateline + 1 : time
}

/** What the user has written since, and the service does not have yet. */
export function unsentAfter(message: IMMessage): IMMessage[] {
  const list = message.opposite ? KWIMCache.getMessageManager().listOf(message.opposite.id).getAll() : []
  const position = list.lastIndexOf(message)
  return position < 0 ? [] : list.slice(position + 1).filter(({ temped }) => temped)
}

/** On a slow line the service's time for a message is later than the one at which the user wrote the next. */
export function keepBelow({ dateline }: IMMessage, later: readonly IMMessage[]): void {
  let last = dateline
  for (const message of later) {
    if (message.dateline <= last) {
      KWIMCache.getMessageManager().updateCache({ id: message.id, dateline: last + 1 })
    }
    last = message.dateline
  }
}
