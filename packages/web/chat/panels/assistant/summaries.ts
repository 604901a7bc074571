import { fieldsOf, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import type { DigestSession } from '#web/shared/digestBatch'

/** What the open chat knows of its unread messages. */
export interface Unread {
  /** When it was opened, and the last version read before; -1 is none. */
  befUnread: number
  befTagVers: number
  /** Those that have come since, below what the user looks at. */
  unReadNumBtm: number
}

export const nothingUnread: Unread = { befUnread: 0, befTagVers: -1, unReadNumBtm: 0 }

/** By what the assistant knows a robot of the group. */
export const aiRobotIdOf = (robot: object): string => textOf(fieldsOf(robot).aiRobotId)

export interface SummaryRequest {
  msgType: 'unread' | 'today'
  session: DigestSession
}

/** So many unread messages are worth a summary of their own, and a button that leads to the first of them. */
export const manyUnread = 10
export const hasManyUnread = ({ befUnread, unReadNumBtm }: Unread): boolean =>
  Math.max(befUnread, unReadNumBtm) >= manyUnread

/** Nobody needs a summary of what he wrote himself in the end. */
function lastOfOthers(id: string): number | undefined {
  const me = KWIMCache.chat.getUserID()
  const messages = KWIMCache.getMessageManager().getMessageList(id)
  return messages.findLast(({ fromRoster, from }) => (fromRoster ?? from)?.id !== me)?.sessionVersion
}

const conversation = (id: string) => {
  const entry = KWIMCache.getDigestManager().getConversation(id)
  if (!entry || (entry.type !== 'chat' && entry.type !== 'groupchat')) return undefined
  const { type, sessionVersion } = entry
  return { chatId: id, type, lastRead: entry.lastRead(), endVersion: lastOfOthers(id) ?? sessionVersion }
}

export function todaysMessages(id: string): SummaryRequest | undefined {
  const found = conversation(id)
  return found && { msgType: 'today', session: { chatId: id, type: found.type } }
}

/** Without `readUpTo`, what the conversation itself counts as unread. */
export function unreadMessages(id: string, readUpTo?: number): SummaryRequest | undefined {
  const found = conversation(id)
  if (!found) return undefined
  const { type, lastRead, endVersion } = found
  const start = readUpTo ?? lastRead
  const startVersion = start < 0 ? endVersion : start
  return { msgType: 'unread', session: { chatId: id, type, startVersion, endVersion } }
}

/** The first summary, without being asked: of the unread messages when there are many, or else of the day. */
export function firstSummary(id: string, unread: Unread): SummaryRequest | undefined {
  const { befUnread, befTagVers, unReadNumBtm } = unread
  if (!hasManyUnread(unread)) return todaysMessages(id)
  const found = conversation(id)
  if (!found) return undefined
  const start = befUnread >= manyUnread ? befTagVers - 1 : found.endVersion - unReadNumBtm
  return unreadMessages(id, Math.max(start, 0))
}
