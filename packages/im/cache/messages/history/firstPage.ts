import { authorOf } from '#common/ids'
import { logger } from '#common/logger'
import { BaseList, CHAT_TYPE, type History, type ParsedMessage, type WireMessage } from '#im/client'
import { KWIMCache } from '../../cache'
import { currentSession } from '../../session'
import type { IMMessage } from '../message'
import type { HistoryRequest, MessageHistory } from '../records'
import { readFigures } from './figures'

const newestOf = <Message extends { sessionVersion?: number }>(messages: readonly Message[]) =>
  messages.reduce((newest, message) =>
    (message.sessionVersion ?? 0) > (newest.sessionVersion ?? 0) ? message : newest,
  )

/** The conversation belongs into the list from now on, here and at the next start. */
function keepConversation(
  { id, type }: HistoryRequest,
  { contactReadVersion }: History,
  newest: ParsedMessage,
  item: WireMessage,
): void {
  const { database, chat } = KWIMCache
  const { sessionVersion, data } = newest
  const contactReadedVersion = Number(contactReadVersion) || 0
  if (contactReadedVersion) {
    const versions = { contactReadedVersion, sessionVersion: sessionVersion || contactReadedVersion }
    KWIMCache.getDigestManager().updateCache({ id, type, ...versions })
  }
  const addresses = chat.getJIDUtil()
  void database.digest.insertDigest({
    id,
    type,
    jid: addresses.buildConversationJID(id, type),
    rosterId: addresses.buildConversationJID(authorOf(newest)),
    state: 'exists',
    sessionVersion,
    contactReadedVersion: contactReadedVersion || sessionVersion,
    readedVersion: item.sessionVersion,
    lastMsg: JSON.stringify(item),
    lastMessage: newest,
    contentType: data.contentType,
    lastContactTime: item.ts,
  })
}

/** Those of the messages that the user has deleted here. */
async function deletedOf(messages: readonly ParsedMessage[], { type }: HistoryRequest): Promise<Set<string>> {
  if (type !== CHAT_TYPE.CHAT) return new Set()
  const ids = messages.map(({ id }) => id)
  try {
    const rows = (await KWIMCache.database.message.getBatchDeleteMsg({ ids })) ?? []
    return new Set(rows.map(({ id }) => id))
  } catch (err) {
    logger.warn({ message: '读取消息删除标记失败', extra: { err } })
    return new Set()
  }
}

/** The newest messages of a conversation that was not in the list. The user has read them elsewhere. */
export const getNoDigestMessage: MessageHistory['getNoDigestMessage'] = request => {
  const { id, type, startVersion = 0, endVersion = -1, size, success, error } = request
  const isCurrent = currentSession()

  async function show(answer: History, items: WireMessage[]): Promise<void> {
    const parsed = answer.list.flatMap(message => message ?? [])
    if (!parsed.length) return error?.({ isEnd: true })
    const deleted = await deletedOf(parsed, request)
    if (!isCurrent()) return error?.()
    keepConversation(request, answer, newestOf(parsed), newestOf(items))
    const messages = KWIMCache.getMessageManager()
    const history = new BaseList<IMMessage>()
    for (const given of parsed) {
      const message = messages.updateCache({ ...given, deleteMsg: deleted.has(given.id), readed: true })
      if (message) history.set(message.id, message)
    }
    messages.updateRemoveMessage(id)
    success?.({ offline: false, history })
  }

  KWIMCache.chat.getHistoryMessage({
    id,
    type,
    startVersion,
    endVersion,
    start: 0,
    size: size || KWIMCache.getConfig().HISTORY.MIN_PRE_LENGTH,
    readedVersion: KWIMCache.getDigestManager().getConversation(id)?.readedVersion,
    statRead: readFigures(),
    success: (...answer) => void show(...answer),
    error,
  })
}
