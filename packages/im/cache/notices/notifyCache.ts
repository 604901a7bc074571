/*
 * Declares the notification cache with its lists and the shapes its callers pass. Most methods
 * throw an error with their own name at once, without calling the callbacks they were given.
 * Filing, removing and trimming return without any effect instead, so callers that do these in
 * passing go on undisturbed. None of the methods adds to the lists; `destory` empties them.
 */
import { BaseList, type Callbacks } from '#im/client'
import type { IMMessage } from '../messages/message'
import { notBuilt } from '../notBuilt'
import type { MessageUpdate } from '../types'
import type { IMNotifyMessage } from './notifyMessage'

/** Asks what became of invitations. */
type InviteHandler = (query: {
  token?: string
  sign?: string
  /** JSON text of a list of ids. */
  sidList: string
  memberId: string
  success: (answer: Record<string, { pending: number }>) => void
}) => void

/**
 * The two kinds of invitation are asked about in the same way, each through its own function.
 */
export interface NotifyHandlers {
  scheduleInvite: InviteHandler
  calendarShareInvite: InviteHandler
}

type Account = { from: string }
/**
 * The outer list goes by account, the inner one holds that account's notifications. The status is
 * told by which of the two fields holds them.
 */
type Lists = BaseList<BaseList<IMNotifyMessage>>

/**
 * Only the ids are required; the rest may be left out, and a time filter may have just one end.
 */
export interface StatusChange {
  notifyId: string[]
  cateId?: string
  timeMode?: 'ctime' | 'utime'
  timeFilter?: { startTime?: number; endTime?: number }
  room?: string
  status?: string
}

/** Work and alarm notifications, by their notification ids, and lists of them by account and status. */
export class NotifyCache extends BaseList<IMNotifyMessage> {
  readonly unReadList: Lists = new BaseList()
  readonly readList: Lists = new BaseList()
  /**
   * Empty at first, and either function may be missing, so check before calling.
   */
  handler: Partial<NotifyHandlers> = {}

  /**
   * notBuilt returns `never`, which lets this pass for any declared result.
   */
  newMessage(_update: MessageUpdate): IMNotifyMessage {
    return notBuilt('NotifyCache.newMessage')
  }

  /**
   * Returns quietly, unlike its neighbours that throw; a caller cannot tell from it that nothing
   * was filed.
   */
  updateCache(_message: { id: string; isJustCache?: boolean }): void {}

  removeCache(_messageId: string): void {}

  removeMessageList(_account: string, _keep?: number): void {}

  getMessageList(_account: string, _status?: string): IMNotifyMessage[] {
    return notBuilt('NotifyCache.getMessageList')
  }

  /**
   * Throws even though the type allows `undefined`, so checking the result does not protect a
   * caller.
   */
  getCacheListByStatus(_status: string): Lists | undefined {
    return notBuilt('NotifyCache.getCacheListByStatus')
  }

  getCacheListByMessageId(_id: string): Lists | undefined {
    return notBuilt('NotifyCache.getCacheListByMessageId')
  }

  getCacheListByNotifyId(_id: string): Lists | undefined {
    return notBuilt('NotifyCache.getCacheListByNotifyId')
  }

  /**
   * Being async, this rejects its promise instead of throwing at the call; a caller that does not
   * await it must catch the rejection.
   */
  async setStatusChange(_change: StatusChange): Promise<void> {
    notBuilt('NotifyCache.setStatusChange')
  }

  /**
   * The error is thrown to the caller directly, and neither `success` nor `error` is called.
   */
  toggleStatus(
    _change: { from?: string; id?: string; notifyId?: string; status?: string } & Callbacks<IMMessage>,
  ): void {
    notBuilt('NotifyCache.toggleStatus')
  }

  toggleStatusAll(_account: string): void {
    notBuilt('NotifyCache.toggleStatusAll')
  }

  updatePendingCache(_id: string): void {
    notBuilt('NotifyCache.updatePendingCache')
  }

  sysPending(_invitation: { businessKey: string }, _value: unknown): void {
    notBuilt('NotifyCache.sysPending')
  }

  getPendingScheduleInvite(_id: string): void {
    notBuilt('NotifyCache.getPendingScheduleInvite')
  }

  getPendingCalendarShareInvite(_id: string): void {
    notBuilt('NotifyCache.getPendingCalendarShareInvite')
  }

  setHandler(_handlers: Partial<NotifyHandlers>): void {
    notBuilt('NotifyCache.setHandler')
  }

  notifyBatchAllRead(_options: Account & Callbacks): void {
    notBuilt('NotifyCache.notifyBatchAllRead')
  }

  notifyBatchReadByIds(_options: Account & { notifyIds: string[] } & Callbacks): void {
    notBuilt('NotifyCache.notifyBatchReadByIds')
  }

  notifyUpdateByIds(_notice: { id: string } & Callbacks<void>): void {
    notBuilt('NotifyCache.notifyUpdateByIds')
  }

  notifyUpdatePending(_notice: { id: string; pending: number } & Callbacks<void>): void {
    notBuilt('NotifyCache.notifyUpdatePending')
  }

  getNotifyUnread(_options: Account & Callbacks<{ unread?: number }>): void {
    notBuilt('NotifyCache.getNotifyUnread')
  }

  getNotifyHistoryRecently(_options: Callbacks): void {
    notBuilt('NotifyCache.getNotifyHistoryRecently')
  }

  getAllNotifyHistoryRecently(_options: Callbacks): void {
    notBuilt('NotifyCache.getAllNotifyHistoryRecently')
  }

  /**
   * Empties the notifications and both lists by account, but leaves `handler` as it is.
   */
  destory(): void {
    this.clear()
    this.unReadList.clear()
    this.readList.clear()
  }
}
