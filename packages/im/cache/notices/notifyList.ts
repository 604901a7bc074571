import { BaseList, type Callbacks } from '#im/client'
import { KWIMCache } from '../cache'
import { keyOf } from '../messages/sequence'
import type { MessageUpdate } from '../types'
import { IMNotifyMessage } from './notifyMessage'

type NoticeList = BaseList<IMNotifyMessage>
/** By account. */
type Lists = BaseList<NoticeList>

const byTime = (one: IMNotifyMessage, other: IMNotifyMessage) => one.dateline - other.dateline

function listOf(lists: Lists, account: string): NoticeList {
  return lists.get(account) ?? lists.set(account, new BaseList())!
}

function takeOut(list: NoticeList | undefined, notice: IMNotifyMessage): void {
  if (!list?.includes(notice)) return
  list.remove(keyOf(notice))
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

  /** A notification that is not cached. */
  newMessage(update: MessageUpdate): IMNotifyMessage {
    return new IMNotifyMessage(update)
  }

  /** Files a notification that the message cache holds. */
  updateCache({ id, isJustCache }: { id: string; isJustCache?: boolean }): void {
    const notice = KWIMCache.getMessageManager().get(id)
    if (!(notice instanceof IMNotifyMessage)) return
    if (!isJustCache) this.file(notice)
    if (notice.notifyId) this.set(notice.notifyId, notice)
    KWIMCache.getNotifyManager().updatePendingCache(keyOf(notice))
  }

  /** An expired notification is in neither list. */
  private file(notice: IMNotifyMessage): void {
    const { opposite, status } = notice
    if (!opposite) return
    const lists = this.getCacheListByStatus(status)
    for (const other of [this.unReadList, this.readList]) {
      if (other !== lists) takeOut(other.get(opposite.id), notice)
    }
    if (!lists) return
    const list = listOf(lists, opposite.id)
    list.set(keyOf(notice), notice, byTime)
    KWIMCache.changedList(list)
  }

  /** Takes the id of the message or of the notification. */
  removeCache(id: string): void {
    const notice = this.find(id)
    if (!notice) return
    const account = notice.opposite?.id ?? ''
    for (const lists of [this.unReadList, this.readList]) takeOut(lists.get(account), notice)
    if (notice.notifyId) this.remove(notice.notifyId)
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
      for (const notice of removed) {
        list.remove(keyOf(notice))
        if (notice.notifyId) this.remove(notice.notifyId)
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
    const notice = KWIMCache.getMessageManager().get(id)
    return notice instanceof IMNotifyMessage ? this.getCacheListByStatus(notice.status) : undefined
  }

  getCacheListByNotifyId(id: string): Lists | undefined {
    const notice = this.get(id)
    return notice && this.getCacheListByStatus(notice.status)
  }

  /** Moves a notification to the other list, unless it has the status already. */
  toggleStatus({ id, notifyId, status, success, error }: StatusToggle): void {
    if (!id && !notifyId) return error?.()
    const notice = this.find(id) ?? this.find(notifyId)
    if (!notice) return
    const account = notice.opposite?.id ?? ''
    if (status !== notice.status && this.getCacheListByStatus(notice.status)?.get(account)) {
      this.toggle(notice, account)
    }
    success?.(notice)
  }

  private toggle(notice: IMNotifyMessage, account: string): void {
    const messages = KWIMCache.getMessageManager()
    const status = notice.status === 'read' ? 'unread' : 'read'
    notice.status = status
    KWIMCache.changed(notice)
    const others = this.getMessageList(account, status)
    const isOlder = others.every(({ dateline }) => notice.dateline < dateline)
    if (!isOlder || messages.isHistoryEnd(account, status)) return this.file(notice)
    // it comes again with a later page
    this.removeCache(keyOf(notice))
    messages.removeCache(keyOf(notice))
  }

  /** All unread notifications of an account were read. */
  toggleStatusAll(account: string): void {
    const list = this.unReadList.get(account)
    if (!list) return
    for (const notice of list.getAll()) notice.status = 'read'
    list.clear()
    KWIMCache.changedList(list)
  }

  destory(): void {
    this.clear()
    this.unReadList.clear()
    this.readList.clear()
  }
}
