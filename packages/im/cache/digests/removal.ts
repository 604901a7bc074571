import { logger } from '#common/logger'
import type { Callbacks, ChatType } from '#im/client'
import { KWIMCache } from '../cache'
import { IMFoldDigest } from './foldDigest'
import type { RemovedDigest } from './records'

type Removal = { id: string; type?: ChatType | string } & Callbacks<RemovedDigest>

/** Takes a conversation off the list, on all devices of the user. */
export function removeRecentDigest({ id, type, success, error }: Removal): void {
  if (!id) return error?.()
  KWIMCache.chat.removeRecentDigest({
    id,
    type: type as ChatType | undefined,
    success: isRemoved => {
      if (!isRemoved) return
      const removal = removeHere(id, type)
      success?.(removal)
    },
    error,
  })
}

function removeHere(id: string, type?: string): RemovedDigest {
  const entry = KWIMCache.getDigestManager().get(id)
  const removal = dropConversation(id, type, '删除摘要入口1')
  if (entry instanceof IMFoldDigest) removeMembers(entry)
  return removal
}

/** Takes a conversation off the list, and its messages out of the cache. What is stored stays. */
export function dropConversation(id: string, type: string | undefined, reason: string): RemovedDigest {
  const digests = KWIMCache.getDigestManager()
  const target = digests.getNext(id) ?? digests.getPrev(id)
  logger.info({ message: reason, extra: { id, type } })
  const removed = digests.removeCache(id)
  KWIMCache.getMessageManager().removeMessageList(id)
  return { id, type, removed, target }
}

function removeMembers(fold: IMFoldDigest): void {
  for (const member of fold.getAll()) {
    const { id } = member
    logger.info({ message: '删除摘要入口2', extra: { id } })
    removeRecentDigest({ id, type: member.type })
    fold.removeCache(id)
  }
}
