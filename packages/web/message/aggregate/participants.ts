import { textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { follow } from '#web/base'

export interface Participant {
  id: string
  name: string
  /** How often he has said it. */
  count: number
  dateline: number
}

/** The contact may learn its name later than the message. */
const senderOf = ({ type, from, fromRoster }: IMMessage) => follow(type === 'groupchat' ? fromRoster : from)

/** Who has said the same, whoever said it last first; the user himself before all others. */
export function participantsOf(messages: readonly IMMessage[]): Participant[] {
  const me = KWIMCache.chat.getUserID()
  const found = new Map<string, Participant>()
  for (const message of messages) {
    const sender = senderOf(message)
    if (!sender?.id) continue
    const name = sender.name || textOf('spellName' in sender && sender.spellName)
    const one = found.get(sender.id) ?? { id: sender.id, name, count: 0, dateline: 0 }
    one.count++
    one.dateline = sender.id === me ? Infinity : Math.max(one.dateline, Number(message.dateline) || 0)
    found.set(sender.id, one)
  }
  return [...found.values()].toSorted((one, other) =>
    one.dateline === other.dateline ? 0 : other.dateline - one.dateline,
  )
}
