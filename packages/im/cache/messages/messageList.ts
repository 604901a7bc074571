import { BaseList, type Callbacks, type KWIMChat } from '#im/client'
import type { StoredMessage } from '#im/database'
import { notBuilt } from '../notBuilt'
import type { MessageUpdate } from '../types'
import { IMMessage } from './message'
import type { HistoryRecord, SendTracking } from './records'

/** Every cached message by its id, and the messages of each conversation in their order. */
export class MessageStore extends BaseList<IMMessage> {
  /** By conversation. */
  readonly messageList = new BaseList<BaseList<IMMessage>>()
  /** File messages by the id of their file. */
  readonly filesList = new BaseList<IMMessage>()
  /** What waits for the service to accept a message. */
  readonly sendingList = new Map<string, SendTracking>()
  readonly revokingList = new BaseList<{ id: string; now: number; expiration: number }>()
  /** How far the history of a conversation is loaded. */
  readonly records = new Map<string, HistoryRecord>()
  readonly streamingViewRequestRecords = new Set<string>()

  newMessage(_update: MessageUpdate): IMMessage | undefined {
    return notBuilt('MessageCache.newMessage')
  }

  updateCache(update: MessageUpdate): IMMessage | undefined {
    if (!update.id) return
    const message = this.get(update.id) ?? this.set(update.id, new IMMessage())
    message?.build(update)
    return message
  }

  /** Deletes the stored messages of a conversation. */
  deleteMsgById(_conversationId: string): void {
    notBuilt('MessageCache.deleteMsgById')
  }

  updateNotifyMessageCache(_id: string, _isJustCache: boolean): void {
    notBuilt('MessageCache.updateNotifyMessageCache')
  }

  updateFileCache(_id: string): void {
    notBuilt('MessageCache.updateFileCache')
  }

  updateSendState(_id: string): void {
    notBuilt('MessageCache.updateSendState')
  }

  updateRevokingTask(): void {
    notBuilt('MessageCache.updateRevokingTask')
  }

  updateRevokeState(_id: string): void {
    notBuilt('MessageCache.updateRevokeState')
  }

  revokeMessageByOther(_options: { id: string } & Callbacks<IMMessage>): void {
    notBuilt('MessageCache.revokeMessageByOther')
  }

  revokeMessage(_options: { id: string } & Callbacks<IMMessage>): void {
    notBuilt('MessageCache.revokeMessage')
  }

  removeMessage(
    _options: { chatId: string; packetIds: { packetId: string; version: number }[] } & Callbacks,
  ): void {
    notBuilt('MessageCache.removeMessage')
  }

  updateRemoveMessage(_conversationId: string): void {
    notBuilt('MessageCache.updateRemoveMessage')
  }

  updateRevokeMessage(_id: string, _revokerId?: string): IMMessage | undefined {
    return notBuilt('MessageCache.updateRevokeMessage')
  }

  removeCache(id: string): void {
    this.remove(id)
  }

  updateDigest(_id: string): void {
    notBuilt('MessageCache.updateDigest')
  }

  messageIsVisible(_message: Pick<IMMessage, 'data'>): boolean {
    return notBuilt('MessageCache.messageIsVisible')
  }

  clearSendState(_id: string): void {
    notBuilt('MessageCache.clearSendState')
  }

  getRemoveInterval(_list: IMMessage[]): void {
    notBuilt('MessageCache.getRemoveInterval')
  }

  getShowInterval(_id: string, _reset?: boolean): void {
    notBuilt('MessageCache.getShowInterval')
  }

  removeMessageListExcept(_conversationId?: string, _keep?: number): void {
    notBuilt('MessageCache.removeMessageListExcept')
  }

  removeMessageList(_conversationId: string, _keep?: number): void {
    notBuilt('MessageCache.removeMessageList')
  }

  syncMessageReadStatus(_conversationId: string): void {}

  getMessageIndex(_id: string): number {
    return notBuilt('MessageCache.getMessageIndex')
  }

  getMessageList(_conversationId?: string, _status?: string): IMMessage[] {
    return notBuilt('MessageCache.getMessageList')
  }

  /** Marks the conversation as read. */
  renderMessageList(_conversationId: string, _status?: string): IMMessage[] {
    return notBuilt('MessageCache.renderMessageList')
  }

  getLastReceivedValid(_conversationId: string): IMMessage | undefined {
    return notBuilt('MessageCache.getLastReceivedValid')
  }

  getLastMyChatBotMsg(_conversationId: string): IMMessage | undefined {
    return notBuilt('MessageCache.getLastMyChatBotMsg')
  }

  /** Caches a stored message. */
  parseDBmessage(_row?: Partial<StoredMessage>): IMMessage | undefined {
    return notBuilt('MessageCache.parseDBmessage')
  }

  processLiveCard(_request: Parameters<KWIMChat['processLiveCard']>[0]): void {
    notBuilt('MessageCache.processLiveCard')
  }

  destory(): void {
    this.clear()
  }
}
