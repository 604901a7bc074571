import { fromJson, isRecord } from '#common/json'
import { logger } from '#common/logger'
import { CHAT_TYPE, type ParsedMessage, type WireMessage } from '#im/client'
import { KWIMCache } from '../cache'
import type { DigestUpdate, StoredConversation } from '../types'
import { currentSession } from '../session'
import { unreadCalls } from './unreadCalls'

interface ReadRow {
  row: StoredConversation
  lastMessage: ParsedMessage
}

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

function readRow(row: StoredConversation): ReadRow[] {
  const { id, type } = row
  if (id === 'notify_app') return []
  const lastMessage = readLastMessage(row)
  if (lastMessage) return [{ row, lastMessage }]
  logger.warn({ message: '本地摘要lastMessage解析失败，已跳过', extra: { id, type } })
  return []
}

/** Which of the messages the user has deleted. */
async function deletedOf(ids: readonly string[]): Promise<Set<string>> {
  try {
    const found = await KWIMCache.database.message.getBatchDeleteMsg({ ids })
    return new Set(found?.map(({ id }) => id))
  } catch (err) {
    logger.error({ message: '数据库读取失败，会导致摘要更新失败', extra: { err } })
    return new Set()
  }
}

function showRow({ row, lastMessage }: ReadRow, marks: DigestUpdate): void {
  const digests = KWIMCache.getDigestManager()
  const { id, type } = row
  if (digests.onceRemoved.has(id) && !digests.get(id)) return
  if (!digests.updateCache({ ...row, ...marks, lastMessage })) return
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

/** Puts stored conversations into the list. */
export async function showStoredRows(
  rows: readonly StoredConversation[],
  urgentVersions: Record<string, number>,
): Promise<void> {
  const isCurrent = currentSession()
  const readable = rows.flatMap(readRow)
  const single = readable.filter(({ row }) => row.type === CHAT_TYPE.CHAT)
  const [deleted, calls] = await Promise.all([
    single.length ? deletedOf(single.map(({ lastMessage }) => lastMessage.id)) : undefined,
    unreadCalls(readable.map(({ row }) => row.id)),
  ])
  if (!isCurrent()) return
  for (const { row, lastMessage } of readable) {
    if (deleted?.has(lastMessage.id)) lastMessage.deleteMsg = true
    try {
      showRow({ row, lastMessage }, { ...calls.get(row.id), urgentVersion: urgentVersions[row.id] })
    } catch (err) {
      logger.error({ message: '本地摘要数据处理失败', extra: { id: row.id, err } })
    }
  }
}
