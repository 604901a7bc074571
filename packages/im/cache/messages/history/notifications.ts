import { BaseList } from '#im/client'
import { KWIMCache } from '../../cache'
import { currentSession } from '../../session'
import type { MessageUpdate } from '../../types'
import type { IMMessage } from '../message'
import type { MessageHistory } from '../records'
import { compare, keyOf } from '../sequence'

/** Notifications are paged by their time, the read ones and the unread ones for themselves. */
export const notifications = (): Pick<MessageHistory, 'getRemoteNotify' | 'isHistoryEnd'> => ({
  getRemoteNotify({ id, size = 0, status = '', dateline, success, error }) {
    const messages = KWIMCache.getMessageManager()
    const digests = KWIMCache.getDigestManager()
    const isCurrent = currentSession()
    const hasChanged = digests.recounts.begin()
    KWIMCache.chat.getNotifyHistoryByTs({
      alarm: id.endsWith('alarm'),
      start: 0,
      size,
      status,
      ts: dateline || digests.get(id)?.dateline || messages.serviceNow(),
      sessionId: KWIMCache.getSessionId(),
      accessToken: KWIMCache.getAccessToken(),
      success({ list = [], unread }) {
        if (!isCurrent()) return error?.()
        const loaded = list
          .flatMap(
            notification => (notification && messages.updateCache(notification as MessageUpdate)) || [],
          )
          .sort(compare)
        const history = new BaseList<IMMessage>()
        for (const notification of loaded) history.set(keyOf(notification), notification)
        if (typeof unread === 'number' && !hasChanged(id))
          digests.updateNotifyUnreadNumCache(id, unread, false)
        if (list.length < size) messages.records.set(id, (messages.records.get(id) ?? new Set()).add(status))
        success?.({ history })
      },
      error,
    })
  },

  isHistoryEnd: (conversationId, status = '') =>
    KWIMCache.getMessageManager().records.get(conversationId)?.has(status) ?? false,
})
