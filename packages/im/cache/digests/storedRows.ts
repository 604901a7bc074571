import { fromJson, isRecord } from '#common/json'
import { logger } from '#common/logger'
import { CHAT_TYPE, type ParsedMessage, type WireMessage } from '#im/client'
import { KWIMCache } from '../cache'
import type { StoredConversation } from '../types'
import { currentSession } from './session'

/** The last message of a stored row: as it was parsed, or as the service sent it. */
function readLastMessage({
  id,
  type: given,
  lastMessage: text,
}: StoredConversation): ParsedMessage | undefined {
  const type = given as ParsedMessage['type']
  const message = fromJson(text ?? '')
  if (message === undefined) {
    logger.warn({ message: '摘要lastMessage JSON解析失败', extra: { id } })
    return
  }
  if (!isRecord(message)) return
  if (message.data) return { type, ...message } as ParsedMessage
  return KWIMCache.chat.parseMessageBody(message as WireMessage, type)
}

async function isDeleted(id: string): Promise<boolean> {
  try {
    return Boolean(await KWIMCache.database.message.getDeleteMsg({ id }))
  } catch (err) {
    logger.error({ message: '数据库读取失败，会导致摘要更新失败', extra: { err } })
    return false
  }
}

/** Puts a stored conversation into the list. */
export async function showStoredRow(row: StoredConversation, urgentVersion?: number): Promise<void> {
  const { id, type } = row
  if (id === 'notify_app') return
  const digests = KWIMCache.getDigestManager()
  const isCurrent = currentSession()
  const lastMessage = readLastMessage(row)
  if (!lastMessage) {
    return logger.warn({ message: '本地摘要lastMessage解析失败，已跳过', extra: { id, type } })
  }
  if (type === CHAT_TYPE.CHAT) lastMessage.deleteMsg = await isDeleted(lastMessage.id)
  if (!isCurrent()) return
  digests.updateCache({ ...row, lastMessage, urgentVersion })

  const { data, deleteMsg } = lastMessage
  if (type === CHAT_TYPE.CHAT) {
    const isVisible = KWIMCache.getMessageManager().messageIsVisible({ data })
    if (deleteMsg || !isVisible) void digests.getLocalDigest(id)
  } else if (type === CHAT_TYPE.GROUP_CHAT) {
    const readers = data.visibles ?? []
    const isForOthers = readers.length && !readers.map(String).includes(KWIMCache.chat.getUserID())
    if (isForOthers) void digests.getLocalDigestByVisibles(id)
  }
}
