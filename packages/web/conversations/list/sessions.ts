/*
 * Turns conversation rows into records keyed by conversation id, and hands them to the callback of
 * a session request. One form carries names, the other the range of versions that is unread. Both
 * are built by the same helper, which keeps the first row of an id.
 */
import { logger } from '#common/logger'
import type { ConversationSessions, SessionRequest } from '#common/events/conversations'
import type { Digest } from '#im/cache'
import { IMDigest } from '#im/cache/digests/digest'

export const isChat = ({ type }: Digest) => type === 'chat' || type === 'groupchat'

/** Of a list that holds a conversation twice, its first row counts. */
function byId(entries: Digest[], sessionOf: (entry: Digest) => ConversationSessions[string]) {
  const sessions: ConversationSessions = {}
  for (const entry of entries) sessions[entry.id] ??= sessionOf(entry)
  return sessions
}

export const sessionsOf = (entries: Digest[]): ConversationSessions =>
  byId(entries, ({ id, type, from }) => ({ chatId: id, type, name: from?.name ?? '' }))

/** With what is unread in them. */
export const unreadSessionsOf = (entries: Digest[]): ConversationSessions =>
  byId(entries, entry => {
    // Rows that are no IMDigest get the empty range from 0 to 0.
    const [startVersion, endVersion] =
      entry instanceof IMDigest ? [entry.lastRead(), entry.sessionVersion] : [0, 0]
    return { chatId: entry.id, type: entry.type, endVersion, startVersion }
  })

interface Sessions {
  all: ConversationSessions
  unread: ConversationSessions
}

/** Tells the panel that summarises a list what to read. */
export function answerSessionRequest(
  { all, unread }: Sessions,
  [callback, kind, members = []]: SessionRequest,
  missing: string,
) {
  if (!callback) return logger.warn({ message: missing })
  const chosen = new Set(members.map(({ businessId }) => businessId))
  // Without members the whole list counts as chosen. The choice narrows only the kind today;
  // unread ignores it, and any other kind gets an empty record, with all sessions still passed as
  // second argument.
  const today = chosen.size ? Object.entries(all).filter(([id]) => chosen.has(id)) : Object.entries(all)
  const sessions = kind === 'unread' ? unread : kind === 'today' ? Object.fromEntries(today) : {}
  callback(sessions, all)
}
