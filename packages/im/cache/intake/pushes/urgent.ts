import { numberIn, textOf } from '#common/json'
import { logger } from '#common/logger'
import { type Push, getMatchText } from '#im/client'
import type { UrgentRecord } from '#im/database'
import { KWIMCache } from '../../cache'
import type { IMMessage } from '../../messages/message'
import type { UrgentUpdate } from '../../messages/parts/urgentInfo'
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

/** Shows the mark on the message. False for one that is not cached. */
function mark(urgent: UrgentUpdate & { id: string }): boolean {
  if (!messages().get(urgent.id)) return false
  messages().updateCache({ id: urgent.id, urgentInfo: urgent })
  return true
}

/** The message as the local table has it, unless it is there already: what is stored of it says more. */
async function storeMessage(
  { content, contentType, ts, sessionVersion, sender }: Attributes,
  { id, type, oppositeId }: ReturnType<typeof urgentOf>,
) {
  const { chat, database } = KWIMCache
  const packet = {
    id,
    type,
    content,
    contentType: numberIn(contentType) ?? 0,
    oppositeId,
    ts: numberIn(ts) ?? 0,
    sessionVersion: numberIn(sessionVersion) ?? 0,
    senderId: textOf(sender),
    packetId: id,
    receiver: chat.getUserID(),
    sender: textOf(sender),
  }
  const parsed = chat.parseMessageBody(packet, type)
  const message = { ...packet, matchText: parsed ? getMatchText(parsed.data) : '' }
  if (!(await database.message.msgIsExist({ id }))) {
    await database.message.insertMsgByUregent(database.message.changeToMsg(message))
  }
  return message
}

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
    const unreadList = [KWIMCache.chat.getUserID()]
    const record = { ...urgent, flag: 'beding', senderId: idIn(attributes.sender), unreadNum: 1, unreadList }
    const isCached = mark(record)
    const urgentVersion = numberIn(attributes.sessionVersion) ?? 0
    KWIMCache.getDigestManager().getConversation(urgent.oppositeId)?.updateUrgentVersion({ urgentVersion })
    await database.urgent.insertUrgent(record)
    const message = { ...(await storeMessage(attributes, urgent)), urgentInfo: record }
    page.urgentMsgHandle?.({ type: 'bedingMsg', message, updateList: !isCached })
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
    const writes = [
      clearMarks(packetIds),
      KWIMCache.database.urgent.updateReadNum({ ids: packetIds, unreadNum: 0 }),
    ]
    KWIMCache.callbacks.onUrgentBedingRead?.({ type: 'beDingRead', packetIds })
    await Promise.all(writes)
  },
}
