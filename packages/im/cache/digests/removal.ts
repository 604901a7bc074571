import { logger } from '#common/logger'
import type { Callbacks, ChatType } from '#im/client'
import { KWIMCache } from '../cache'
import type { Digest } from '../types'
import { IMFoldDigest } from './foldDigest'
import type { RemovedDigest } from './records'
import { currentSession } from '../session'

type Removal = { id: string; type?: ChatType | string } & Callbacks<RemovedDigest>

/** What to show in the place of an entry. */
function neighbourOf(id: string): Digest | undefined {
  const digests = KWIMCache.getDigestManager()
  return digests.getNext(id) ?? digests.getPrev(id)
}

/** Takes a conversation off the list, on all devices of the user. */
export function removeRecentDigest({ id, type, success, error }: Removal): void {
  if (!id) return error?.()
  const digests = KWIMCache.getDigestManager()
  const isCurrent = currentSession()
  const [entry, neighbour] = [digests.get(id), neighbourOf(id)]
  const newest = () => digests.getConversation(id)?.sessionVersion ?? 0
  const before = newest()
  KWIMCache.chat.removeRecentDigest({
    id,
    type: type as ChatType | undefined,
    success: isRemoved => {
      if (!isRemoved || !isCurrent()) return
      // All devices are told, this one too: the entry may be gone before the answer is here.
      // What has been written since brings it back.
      const dropped = newest() > before ? undefined : dropConversation(id, type, '删除摘要入口1')
      const { removed = entry, target = neighbour && digests.get(neighbour.id) } = dropped ?? {}
      if (entry instanceof IMFoldDigest) removeMembers(entry)
      success?.({ id, type, removed, target })
    },
    error,
  })
}

/** Takes a conversation off the list, and its messages out of the cache. What is stored stays. */
export function dropConversation(id: string, type: string | undefined, reason: string): RemovedDigest {
  const digests = KWIMCache.getDigestManager()
  const target = neighbourOf(id)
  logger.info({ message: reason, extra: { id, type } })
  const removedVersion = digests.getConversation(id)?.sessionVersion
  if (removedVersion !== undefined) digests.removals.note(id, { removedVersion })
  // one that is not listed yet may still wait in its stored row
  const dropRow = () => void KWIMCache.database.digest.deleteDigest({ id })
  const removed = digests.removeCache(id, { callback: dropRow })
  KWIMCache.getMessageManager().removeMessageList(id)
  return { id, type, removed, target }
}

function removeMembers(fold: IMFoldDigest): void {
  for (const { id, type } of fold.getAll()) {
    logger.info({ message: '删除摘要入口2', extra: { id } })
    removeRecentDigest({ id, type })
    fold.removeCache(id)
  }
}
