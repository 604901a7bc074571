import type { DigestBatchData, DigestChat } from '#common/hostedPages'
import { type Fields, fieldsOf, recordsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import { ask } from '#im/client'
import {
  type DigestSession,
  fetchDigestBatch,
  resolveDigestChatList,
  resolveDigestRosters,
} from '../../digestBatch'
import { toSecretaryMessages } from './messages'

/** So many chats, when the app names none. */
const mostChats = 6

const isChat = (type: unknown): type is 'chat' | 'groupchat' => type === 'chat' || type === 'groupchat'

const unreadChats = (): DigestChat[] =>
  KWIMCache.getDigestManager()
    .getUnreadList()
    .flatMap(({ id, type, from }) =>
      isChat(type) ? [{ businessId: id, businessType: type, name: from?.name }] : [],
    )
    .slice(0, mostChats)

function sessionOf({ businessId = '', businessType: type = 'chat' }: DigestChat): DigestSession {
  const entry = KWIMCache.getDigestManager().getConversation(businessId)
  if (!entry) throw new Error(`会话不存在: ${businessId}`)
  return { chatId: businessId, type, startVersion: entry.lastRead(), endVersion: entry.sessionVersion }
}

/** What the user has not read in his chats, for a summary. */
export async function getUnreadMsgList(data: Fields): Promise<DigestBatchData | object | undefined> {
  logger.info({ message: '监听到Sekretta获取未读消息事件', extra: { data } })
  if (!Array.isArray(data.chatList)) {
    logger.warn({ message: 'copilot获取未读消息数据异常', extra: { data } })
    return undefined
  }
  const chatList = data.chatList.length ? (recordsOf(data.chatList) as DigestChat[]) : unreadChats()
  if (!chatList.length) return {}
  const sessions = chatList.map(sessionOf)
  try {
    const batch = await fetchDigestBatch({ sessions, msgType: 'unread' })
    const chats = resolveDigestChatList(chatList, batch.rosters) ?? []
    return { ...batch, chatList: chats, rosters: resolveDigestRosters(batch.rosters) }
  } catch (error) {
    logger.error({ message: 'copilot批量获取未读消息异常', extra: { data, error } })
    return {}
  }
}

/** The messages that a card of the assistant's sums up. */
export async function getSharedAgentMessageList({ messageId }: Fields) {
  const message = KWIMCache.getMessageManager().get(textOf(messageId))
  if (!message) return undefined
  const { customData } = fieldsOf(message.data.extend)
  const { actionData } = fieldsOf(fieldsOf(customData).assistantAction)
  const { combineMessagePidList, roster, agentBusinessData, rosterId } = fieldsOf(actionData)
  if (!Array.isArray(combineMessagePidList)) throw new Error('消息没有合并内容')
  const ids = combineMessagePidList.map(textOf).filter(Boolean)
  if (!ids.length) return undefined

  const rows = (await KWIMCache.database.message.getMessageByIds({ ids })) ?? []
  const messages = await toSecretaryMessages(rows, 'local')
  const stored = new Set(rows.map(({ id }) => id))
  const packetIds = ids.filter(id => !stored.has(id))
  if (packetIds.length) {
    const { rosterId: nested, id } = fieldsOf(roster)
    const realUser =
      [rosterId, nested, id].map(textOf).find(Boolean) || message.fromRoster?.id || message.from?.id
    try {
      const found = await ask(KWIMCache.chat.getMessageByIdsFromServer, { packetIds, realUser })
      messages.push(...(await toSecretaryMessages(found, 'server')))
    } catch (error) {
      logger.error({ message: 'Sekretta获取合并消息服务器数据失败', extra: { error } })
      throw error
    }
  }
  return { messages, roster, agentBusinessData }
}
