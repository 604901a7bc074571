/*
 * Gathers chat messages for the assistant to sum up, in two independent ways. One takes the chats
 * named in a request and fetches their unread digest. The other starts from a card already in the
 * message cache, reads the ids listed in its custom data, and loads those messages from the local
 * database first and from the server for the rest.
 */
import type { DigestBatchData } from '#common/hostedPages'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import { ask } from '#im/client'
import { chatsToSumUp, fetchUnreadDigest, unreadSessionOf } from '../../unreadDigest'
import { toSecretaryMessages } from './messages'

/** What the user has not read in his chats, for a summary. */
export async function getUnreadMsgList(data: Fields): Promise<DigestBatchData | object | undefined> {
  logger.info({ message: '监听到Sekretta获取未读消息事件', extra: { data } })
  // Malformed input gives undefined, while an empty selection or a failed fetch gives an empty
  // object.
  if (!Array.isArray(data.chatList)) {
    logger.warn({ message: 'copilot获取未读消息数据异常', extra: { data } })
    return undefined
  }
  const chats = chatsToSumUp(data.chatList)
  if (!chats.length) return {}
  const sessions = chats.map(chat => {
    const session = unreadSessionOf(chat)
    // Thrown outside the try below, so one chat without a session rejects the whole call instead
    // of giving an empty object.
    if (!session) throw new Error(`会话不存在: ${chat.businessId}`)
    return session
  })
  try {
    return await fetchUnreadDigest(chats, sessions)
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
  // With ids a, b, c and only b stored, a and c are asked of the server and land after b, so the
  // result need not follow the card's order.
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
      // Rethrown so that a partial list is not passed off as the whole.
      throw error
    }
  }
  return { messages, roster, agentBusinessData }
}
