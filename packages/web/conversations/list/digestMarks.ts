import type { Digest } from '#im/cache'
import { IMFoldDigest } from '#im/cache/digests/foldDigest'
import { isMuted } from '#im/cache/digests/order'
import { groupAssistantId, subscriptionsId } from '#web/shared/shownName'

/** How a row tells of unread messages. */
export interface DigestMarks {
  /** A number, or dots for more than it has room for. */
  badge?: string
  isMuted?: boolean
  hasDot?: boolean
}

const badgeOf = (unreadNum: number) =>
  unreadNum > 99 ? '···' : unreadNum > 0 ? String(unreadNum) : undefined

export function marksOf(entry: Digest): DigestMarks {
  const { id, unreadNum, type } = entry
  const hasDot = unreadNum > 0
  if (id === groupAssistantId) return {}
  if (id === subscriptionsId) return { hasDot }
  if (entry instanceof IMFoldDigest) return { badge: badgeOf(unreadNum) }
  if (type === 'digitalAiAssistantDigest' || isMuted(entry)) return { isMuted: isMuted(entry), hasDot }
  return { badge: badgeOf(unreadNum) }
}
