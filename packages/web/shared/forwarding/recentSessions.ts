import { KWIMCache } from '#im/cache'
import type { IMDigest } from '#im/cache/digests/digest'
import type { Digest } from '#im/cache/types'

/** The fold of the groups that the user put aside. */
const groupFold = encodeURIComponent('群助手')

const isChat = (entry: Digest): entry is IMDigest => ['chat', 'groupchat'].includes(entry.type)

/** The conversations to which something can be sent on, the newest first, pinned or not. */
export function getForwardRecentSessions(withoutAssistants = false): IMDigest[] {
  const digests = KWIMCache.getDigestManager()
  const listed = digests.getAll().filter(isChat)
  const folded = (digests.getFoldCache(groupFold) ?? []).filter(isChat)
  const offered = listed.filter(({ isAssistant }) => !withoutAssistants || !isAssistant)
  return [...new Set([...offered, ...folded])].toSorted((one, other) => other.sortTime - one.sortTime)
}
