import type { Callbacks } from '#im/client'
import { KWIMCache } from '../cache'

/** Whatever does not end in "alarm" means the work account. */
type Account = { from?: string }

const userOf = (from = '') => ({
  alarm: from.endsWith('alarm'),
  sessionId: KWIMCache.getSessionId(),
  accessToken: KWIMCache.getAccessToken(),
})

const readStamp = async (keyword: string) =>
  Number(await KWIMCache.database.manager.readCache({ keyword })) || undefined

/** What the service is asked and told about notifications, and what is stored of them. */
export const notifyRequests = () => ({
  notifyBatchAllRead({ from, success, error }: Account & Callbacks): void {
    KWIMCache.chat.notifyBatchStatus({ ...userOf(from), success, error })
  },

  /** Only what is unread is told. The status changes with the service's push. */
  notifyBatchReadByIds({
    from,
    notifyIds,
    success,
    error,
  }: Account & { notifyIds: string[] } & Callbacks): void {
    const notifications = KWIMCache.getNotifyManager()
    const unread = Array.isArray(notifyIds)
      ? notifyIds.filter(id => notifications.get(id)?.status === 'unread')
      : []
    if (!unread.length) return error?.()
    KWIMCache.chat.notifyBatchStatus({ ...userOf(from), notifyIds: unread, success, error })
  },

  notifyUpdateByIds({ id, error }: { id: string } & Callbacks<void>): void {
    if (!id) return error?.()
    void KWIMCache.database.notify.updateNotifyState({ id, status: 'READ' })
  },

  notifyUpdatePending({ id, pending, error }: { id: string; pending: number } & Callbacks<void>): void {
    if (!id) return error?.()
    void KWIMCache.database.notify.insertPending({ id, pending })
  },

  getNotifyUnread({ from, success, error }: Account & Callbacks<{ unread?: number }>): void {
    KWIMCache.chat.getNotifyUnread({ ...userOf(from), success, error })
  },

  /** Once for each user. */
  getNotifyHistoryRecently({ success, error }: Callbacks): void {
    const { chat, storage } = KWIMCache
    const flag = `TQE_NotifyFlag_${chat.getUserID()}`
    if (String(storage.get(flag)) === '1') return
    chat.getNotifyHistoryRecently({
      success(history) {
        storage.set(flag, '1')
        success?.(history)
      },
      error,
    })
  },

  /** What is new since the last time. */
  async getAllNotifyHistoryRecently({ success, error }: Callbacks): Promise<void> {
    try {
      const [todoTs, notifyTs, alarmTs] = await Promise.all(['todoTs', 'notifyTs', 'alarmTs'].map(readStamp))
      const accessToken = KWIMCache.getAccessToken()
      KWIMCache.chat.getAllNotifyHistoryRecently({ accessToken, todoTs, notifyTs, alarmTs, success, error })
    } catch (err) {
      error?.(err)
    }
  },
})
