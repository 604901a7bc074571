import { laterChanges } from '#common/laterChanges'
import type { NotifyRecord } from '#http/messageCenterRecords'
import { BaseList, type Callbacks } from '#im/client'
import { KWIMCache } from '../cache'
import { keyOf } from '../messages/sequence'
import type { MessageUpdate } from '../types'
import { IMNotifyMessage } from './notifyMessage'

type NotificationList = BaseList<IMNotifyMessage>
/** By account. */
type Lists = BaseList<NotificationList>

const byTime = (one: IMNotifyMessage, other: IMNotifyMessage) => one.dateline - other.dateline

function listOf(lists: Lists, account: string): NotificationList {
  return lists.get(account) ?? lists.set(account, new BaseList())!
}

function takeOut(list: NotificationList | undefined, notification: IMNotifyMessage): void {
  if (!list?.includes(notification)) return
  list.remove(keyOf(notification))
  KWIMCache.changedList(list)
}

export interface StatusToggle extends Callbacks<IMNotifyMessage> {
  from?: string
  id?: string
  notifyId?: string
  status?: string
}

/**
 * Work and alarm notifications by their notification ids, and what is read and unread of each account. Screens put
 * these lists into orders of their own; whatever is filed puts them back into the order of time.
 */
export class NotifyStore extends BaseList<IMNotifyMessage> {
  readonly unReadList: Lists = new BaseList()
  readonly readList: Lists = new BaseList()
  /** What pushes have said since an answer was asked for. */
  readonly changes = laterChanges<NotifyRecord>(({ notifyId, id = '' }) => String(notifyId || id))

  /** A notification that is not cached. */
  newMessage(update: MessageUpdate): IMNotifyMessage {
    return new IMNotifyMessage(update)
  }

  /** Files a notification that the message cache holds. */
  updateCache({ id, isJustCache }: { id: string; isJustCache?: boolean }): void {
    const notification = KWIMCache.getMessageManager().get(id)
    if (!(notification instanceof IMNotifyMessage)) return
    if (!isJustCache) this.file(notification)
    if (notification.notifyId) this.set(notification.notifyId, notification)
    KWIMCache.getNotifyManager().updatePendingCache(keyOf(notification))
  }

  /** An expired notification is in neither list. */
  private file(notification: IMNotifyMessage): void {
    const { opposite, status } = notification
    if (!opposite) return
    const lists = this.getCacheListByStatus(status)
    for (const other of [this.unReadList, this.readList]) {
      if (other !== lists) takeOut(other.get(opposite.id), notification)
    }
    if (!lists) return
    const list = listOf(lists, opposite.id)
    list.set(keyOf(notification), notification, byTime)
    KWIMCache.changedList(list)
  }

  /** Takes the id of the message or of the notification. */
  removeCache(id: string): void {
    const notification = this.find(id)
    if (!notification) return
    const account = notification.opposite?.id ?? ''
    for (const lists of [this.unReadList, this.readList]) takeOut(lists.get(account), notification)
    if (notification.notifyId) this.remove(notification.notifyId)
  }

  private find(id = ''): IMNotifyMessage | undefined {
    const message = KWIMCache.getMessageManager().get(id)
    return message instanceof IMNotifyMessage ? message : this.get(id)
  }

  /** Keeps the newest ones of each list, and those that are still on their way. */
  removeMessageList(account: string, keep?: number): void {
    const newest = Math.max(Number(keep) || 0, 0)
    for (const lists of [this.unReadList, this.readList]) {
      const list = lists.get(account)
      if (!list) continue
      list.sort(byTime)
      const removed = list.filter(({ temped }, position) => !temped && position < list.length - newest)
      for (const notification of removed) {
        list.remove(keyOf(notification))
        if (notification.notifyId) this.remove(notification.notifyId)
      }
      KWIMCache.changedList(list)
    }
  }

  /** The list itself, which follows the cache. */
  getMessageList(account: string, status?: string): IMNotifyMessage[] {
    return listOf(status === 'read' ? this.readList : this.unReadList, account).getAll()
  }

  getCacheListByStatus(status: string): Lists | undefined {
    const lists = new Map([
      ['read', this.readList],
      ['unread', this.unReadList],
    ])
    return lists.get(status.toLowerCase())
  }

  getCacheListByMessageId(id: string): Lists | undefined {
    const notification = KWIMCache.getMessageManager().get(id)
    return notification instanceof IMNotifyMessage
      ? this.getCacheListByStatus(notification.status)
      : undefined
  }

  getCacheListByNotifyId(id: string): Lists | undefined {
    const notification = this.get(id)
    return notification && this.getCacheListByStatus(notification.status)
  }

  /** Moves a notification to the other list, unless it has the status already. */
  toggleStatus({ id, notifyId, status, success, error }: StatusToggle): void {
    if (!id && !notifyId) return error?.()
    const notification = this.find(id) ?? this.find(notifyId)
    if (!notification) return
    const account = notification.opposite?.id ?? ''
    if (status !== notification.status && this.getCacheListByStatus(notification.status)?.get(account)) {
      this.toggle(notification, account)
    }
    success?.(notification)
  }

  private toggle(notification: IMNotifyMessage, account: string): void {
    const messages = KWIMCache.getMessageManager()
    const status = notification.status === 'read' ? 'unread' : 'read'
    notification.status = status
    KWIMCache.changed(notification)
    const others = this.getMessageList(account, status)
    const isOlder = others.every(({ dateline }) => notification.dateline < dateline)
    if (!isOlder || messages.isHistoryEnd(account, status)) return this.file(notification)
    // it comes again with a later page
    this.removeCache(keyOf(notification))
    messages.removeCache(keyOf(notification))
  }

  /** All unread notifications of an account were read. */
  toggleStatusAll(account: string): void {
    const list = this.unReadList.get(account)
    if (!list) return
    for (const notification of list.getAll()) notification.status = 'read'
    list.clear()
    KWIMCache.changedList(list)
  }

  destory(): void {
    this.clear()
    this.unReadList.clear()
    this.readList.clear()
  }
}
