import { authorOf, isFromOtherMember } from '#common/ids'
import { numberIn, textOf } from '#common/json'
import { logger } from '#common/logger'
import type { Push } from '#im/client'
import type { StoredMessage, UrgentRecord } from '#im/database'
import { KWIMCache } from '../../cache'
import type { IMMessage } from '../../messages/message'
import { type Origin, cachedOrigin, storedOrigin } from '../../messages/origins'
import type { UrgentUpdate } from '../../messages/parts/urgentInfo'
import { currentSession } from '../../session'
import { type PushHandlers, hasAttributes, idIn, textsIn } from './handler'

type Attributes = Push['attributes']

const messages = () => KWIMCache.getMessageManager()

/** What both sides keep of a message that was urged. */
function urgentOf({ packetId, chatId, dingTs }: Attributes) {
  return {
    id: textOf(packetId),
    oppositeId: idIn(chatId),
    type: KWIMCache.chat.getJIDUtil().getChatTypeByJid(textOf(chatId)),
    urgentTs: numberIn(dingTs) ?? KWIMCache.clock.now(),
    readList: [] as string[],
  }
}

/** Shows the mark on the message, if it is cached. */
function mark(urgent: UrgentUpdate & { id: string }): void {
  if (messages().get(urgent.id)) messages().updateCache({ id: urgent.id, urgentInfo: urgent })
}

/** The message as it is stored. One that is missing comes from the service: the push could make up its words. */
async function storedMessage(id: string, chatId: string): Promise<StoredMessage | null | undefined> {
  const find = () => KWIMCache.database.message.msgIsExist({ id })
  const row = await find()
  if (row) return row
  await new Promise<void>(done => messages().getUpdateMessages([{ chatId, packetIds: [id] }], () => done()))
  return find()
}

/** Members urge others to read what they have written themselves. */
const mayUrge = (push: Push, { conversationId, writer }: Origin, oppositeId: string): boolean =>
  conversationId === oppositeId &&
  (writer === authorOf(push) || !isFromOtherMember(push, KWIMCache.chat.getUserID()))

/** The messages of a push that somebody is urged to read. */
const urgedMessages = (packetIds: unknown): IMMessage[] =>
  textsIn(packetIds).flatMap(id => {
    const message = messages().get(id)
    return message?.urgentInfo ? message : []
  })

/** Whoever has read the urgent messages of a conversation sees its mark go. */
async function clearMarks(ids: string[]): Promise<void> {
  const rows = await KWIMCache.database.message.getOpposites({ ids })
  if (!rows.length) {
    const message = '数据库未找到对应消息所在会话，可能导致会话的摘要加急标签显示异常'
    logger.warn({ message, extra: { ids } })
  }
  for (const id of new Set(rows.map(({ oppositeId }) => oppositeId))) {
    const entry = KWIMCache.getDigestManager().getConversation(id)
    if (entry) entry.resetUrgentVersion(0)
    else logger.info({ message: '内存中未找到对应消息所在会话', extra: { id } })
  }
  for (const message of urgedMessages(ids)) message.build({ urgentInfo: { id: message.id, unreadNum: 0 } })
}

export const urgentPushes: PushHandlers = {
  /** The user urges others. */
  dingMsg(push) {
    if (!hasAttributes(push)) return
    const urgent = urgentOf(push.attributes)
    const urged = textsIn(push.attributes.dingUserIds)
    const unreadList = urged.length ? urged : [urgent.oppositeId]
    const senderId = KWIMCache.chat.getUserID()
    const record = { ...urgent, flag: 'ding', senderId, unreadNum: unreadList.length, unreadList }
    void KWIMCache.database.urgent.insertUrgent(record)
    mark(record)
  },

  /** Others urge the user. */
  async bedingMsg(push) {
    if (!hasAttributes(push)) return
    const { attributes } = push
    const { callbacks: page, database } = KWIMCache
    const urgent = urgentOf(attributes)
    const { id, oppositeId } = urgent
    const isCurrent = currentSession()
    const cached = cachedOrigin(id)
    const stored = cached ? undefined : await storedMessage(id, textOf(attributes.chatId))
    const origin = cached ?? (stored && storedOrigin(stored))
    if (!isCurrent()) return
    if (!origin || !mayUrge(push, origin, oppositeId)) {
      return logger.warn({ message: '加急报文与消息不符，不处理', extra: { id } })
    }
    const unreadList = [KWIMCache.chat.getUserID()]
    const record = { ...urgent, flag: 'beding', senderId: origin.writer, unreadNum: 1, unreadList }
    messages().urgentRead.delete(id)
    mark(record)
    const urgentVersion = (messages().get(id) ?? stored)?.sessionVersion ?? 0
    KWIMCache.getDigestManager().getConversation(oppositeId)?.updateUrgentVersion({ urgentVersion })
    await database.urgent.insertUrgent(record)
    const message = { ...stored, id, oppositeId, type: urgent.type, urgentInfo: record }
    page.urgentMsgHandle?.({ type: 'bedingMsg', message, updateList: !cached })
    page.onUrgentBedingMsg?.(record)
  },

  /** Somebody has read what the user urged. */
  dingRead({ attributes }) {
    const reader = idIn(attributes.readUser)
    const rows: UrgentRecord[] = urgedMessages(attributes.packetIds).map(message => {
      const { id, unreadList: unread, readList: read } = message.urgentInfo!
      const unreadList = unread.filter(member => member !== reader)
      const readList = [...read.filter(member => member !== reader), reader]
      const change = { id, unreadNum: unreadList.length, unreadList, readList }
      message.build({ urgentInfo: change })
      return change
    })
    if (rows.length) void KWIMCache.database.urgent.updateUrgent(rows)
  },

  /** The user has read what others urged, here or on another device. */
  async beDingRead({ attributes }) {
    const packetIds = textsIn(attributes.packetIds)
    if (!packetIds.length) return
    // a list that is on its way may still call for him
    for (const id of packetIds) messages().urgentRead.set(id, messages().serviceNow())
    KWIMCache.callbacks.onUrgentBedingRead?.({ type: 'beDingRead', packetIds })
    // whoever hears of the change counts what is stored
    await KWIMCache.database.urgent.updateReadNum({ ids: packetIds, unreadNum: 0 }).catch(() => {})
    await clearMarks(packetIds)
  },
}
