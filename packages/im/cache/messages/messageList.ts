import { BaseList, MESSAGE_CONTENT_TYPE, type WireMessage } from '#im/client'
import { fieldsOf, readFields, textOf } from '#common/json'
import { logger } from '#common/logger'
import { overtaking } from '#common/overtaking'
import type { StoredMessage } from '#im/database'
import { KWIMCache } from '../cache'
import type { IMFileRecord } from '../files/fileRecord'
import { IMNotifyMessage } from '../notifications/notifyMessage'
import type { MessageUpdate } from '../types'
import { type GivenMessageData, IMMessage } from './message'
import { MessageSequence, keyOf } from './sequence'
import { parseRow } from './storedMessage'
import { keepBelow, unsentAfter } from './writingOrder'

/** Whether the update leaves the kind of a message alone, or says that it was taken back. */
function isNoticeOrPart({ data }: MessageUpdate): boolean {
  const { contentType = MESSAGE_CONTENT_TYPE.REVOCATION } = readFields(data)
  return contentType === MESSAGE_CONTENT_TYPE.REVOCATION
}

const roomOf = ({ from }: MessageUpdate) => (typeof from === 'string' ? from : from?.room)

/** Every cached message by its id, and the messages of each conversation. Notifications go by their own id. */
export class MessageStore extends MessageSequence {
  /** By conversation. The lists stay the same while the user is signed in. */
  readonly messageList = new BaseList<MessageSequence>()
  /** File messages by the id of their file. */
  readonly filesList = new MessageSequence()
  /** Notification account → the statuses of which all notifications are loaded. */
  readonly records = new Map<string, Set<string>>()
  readonly streamingViewRequestRecords = new Set<string>()
  /** Own messages that somebody has read while the service was asked how many have. */
  readonly readings = overtaking()

  /** The cached message, else one that is not cached. */
  newMessage(update: MessageUpdate): IMMessage {
    return update.id ? (this.get(update.id) ?? new IMMessage(update)) : new IMMessage()
  }

  /** Caches a message or takes over what is new about it, and keeps in step what depends on it. */
  updateCache(update: MessageUpdate): IMMessage | undefined {
    const { id } = update
    if (!id) return
    const message = this.get(id)
    if (!message) return this.add(id, update)
    const { dateline, sessionVersion } = message
    const later = message.temped ? unsentAfter(message) : []
    message.build(update)
    const hasMoved = message.dateline !== dateline || message.sessionVersion !== sessionVersion
    if (hasMoved) this.set(id, message)
    // What was cached outside of its conversation stays there until it arrives as a whole.
    const isListed = update.from || (message.opposite && this.listOf(message.opposite.id).get(id))
    const isJustCache = update.isJustCache || !isListed
    this.follow(id, message, { ...update, isJustCache }, hasMoved)
    if (!message.temped) keepBelow(message, later)
    return message
  }

  private add(id: string, update: MessageUpdate): IMMessage | undefined {
    const isNotification = KWIMCache.getConfig().isNotifyMessage(roomOf(update))
    const message = isNotification ? new IMNotifyMessage() : new IMMessage()
    message.build(update)
    if (update.repeated && this.isBeforeCached(message)) return message
    const key = keyOf(message)
    if (this.get(key)) return this.updateCache({ ...update, id: key })
    this.set(key, message)
    this.follow(key, message, update, true)
    return message
  }

  /** Group messages that are delivered again belong to the history that is not loaded. */
  private isBeforeCached({ type, from, sessionVersion }: IMMessage): boolean {
    const first = type === 'groupchat' && this.array.find(message => message.from === from)
    return Boolean(first && first.sessionVersion > sessionVersion)
  }

  private follow(id: string, message: IMMessage, update: MessageUpdate, hasMoved: boolean): void {
    const messages = KWIMCache.getMessageManager()
    const { opposite, received, data } = message
    if (update.isJustCache) return this.updateNotifyMessageCache(id, true)
    if (opposite) {
      const list = this.listOf(opposite.id)
      if (hasMoved || !list.get(id)) {
        list.set(id, message)
        KWIMCache.changedList(list)
      }
    }
    if (update.sendState === 'readed' || (received && !data.digiAgent)) messages.clearSendState(id)
    messages.getShowInterval(id)
    this.updateNotifyMessageCache(id, false)
    const isOutside = message instanceof IMNotifyMessage && message.updateFlag
    if (!isOutside) void messages.updateDigest(id)
    messages.updateSendState(id)
    messages.keepUnsent(message, update)
    messages.updateRevokeState(id)
    this.updateFileCache(id)
    if (messages.takenBack.has(id) && !isNoticeOrPart(update)) messages.keepTakenBack(id)
  }

  /** The messages of a conversation in their order, hidden and deleted ones included. */
  listOf(conversationId: string): MessageSequence {
    return (
      this.messageList.get(conversationId) ?? this.messageList.set(conversationId, new MessageSequence())!
    )
  }

  /** Of the notification accounts, those of a status. */
  getMessageList(conversationId?: string, status?: string): IMMessage[] {
    if (!conversationId) return []
    return KWIMCache.getConfig().isNotifyMessage(conversationId)
      ? KWIMCache.getNotifyManager().getMessageList(conversationId, status)
      : this.listOf(conversationId).getAll()
  }

  /** The position among the visible messages of the conversation, or -1. */
  getMessageIndex(id: string): number {
    const message = this.get(id)
    const list = message?.opposite ? this.listOf(message.opposite.id).getAll() : []
    const position = list.indexOf(message!)
    return position < 0 ? -1 : list.slice(0, position + 1).filter(({ isVisible }) => isVisible).length - 1
  }

  /** Some group messages list those who may see them. Some of these show the others that there is one. */
  messageIsVisible({ data: { visibles, supply } }: { data: GivenMessageData }): boolean {
    const isListed = () => visibles!.map(String).includes(KWIMCache.chat.getUserID())
    return !Array.isArray(visibles) || isListed() || Boolean(supply?.visibleType)
  }

  updateNotifyMessageCache(id: string, isJustCache: boolean): void {
    const isNotification = KWIMCache.getConfig().isNotifyMessage(this.get(id)?.opposite?.id)
    if (isNotification) KWIMCache.getNotifyManager().updateCache({ id, isJustCache })
  }

  /** A file in a message is a file of its conversation. */
  updateFileCache(id: string): IMFileRecord | undefined {
    const message = this.get(id)
    if (!message?.opposite || message.temped || message.data.contentType !== MESSAGE_CONTENT_TYPE.FILE) return
    const { opposite, type, dateline, data } = message
    const { path, name, size, from, ...content } = fieldsOf(data.content)
    const fid = textOf(content.fid)
    if (fid) this.filesList.set(fid, message)
    const creator = (message.fromRoster ?? message.from)?.id
    const file = { fid, path: textOf(path), name: textOf(name), size: Number(size) || 0, from, creator }
    const owner = [{ id: opposite.id, type }]
    return KWIMCache.getFileManager().updateCache({ id, ...file, owner, dateline })
  }

  /** Caches a stored message. One that cannot be read is left out: the others of its conversation can. */
  parseDBmessage(row?: Partial<StoredMessage>, given?: MessageUpdate): IMMessage | undefined {
    try {
      const message = row && parseRow(row)
      return message && this.updateCache({ ...message, ...given })
    } catch (err) {
      logger.error({ message: '本地消息解析失败，已跳过', extra: { id: row?.id, err } })
    }
  }

  /** Caches a message of a chat record, outside of any conversation. */
  turnMessageByPacket(packet: WireMessage): IMMessage | undefined {
    if (!packet.id || !packet.contentType) return
    const message = KWIMCache.chat.parseMessageBody(packet, packet.type)
    return message && this.updateCache({ ...message, isJustCache: true })
  }
}
