/*
 * Refreshes a notification entry or sets its unread count. Both methods do nothing unless the id
 * leads to an existing IMNotifyDigest.
 */
import { numberIn } from '#common/json'
import { KWIMCache } from '../cache'
import type { Digest } from '../types'
import { IMNotifyDigest } from './notifyDigest'

/** The entries of the two notification accounts. */
export const notificationEntries = () => ({
  /** Looks for the newest unread notification again. */
  updateNotifyDigest({ oppositeId = 'notify_app' }: { oppositeId?: string } = {}): void {
    const entry = KWIMCache.getDigestManager().get(oppositeId)
    if (entry instanceof IMNotifyDigest) entry.analysisNotifyMessage()
  },

  updateNotifyUnreadNumCache(id: string, count: unknown, force?: boolean): Digest | undefined {
    const digests = KWIMCache.getDigestManager()
    const entry = digests.get(id)
    if (!(entry instanceof IMNotifyDigest)) return
    // Where no number is found the count becomes 0, and so does a negative one such as -3.
    const unreadNum = Math.max(0, numberIn(count) ?? 0)
    return digests.updateCache({ id, type: entry.type, unreadNum, force: Boolean(force) })
  },
})
