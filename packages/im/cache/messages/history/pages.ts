import { logger } from '#common/logger'
import { type History, ask } from '#im/client'
import type { MarkedMessage } from '#im/database'
import { KWIMCache } from '../../cache'
import { currentSession } from '../../session'
import type { HistoryRequest, MessageHistory } from '../records'
import { compare } from '../sequence'
import { completeMessages, loadAnswers, mentionsIn, rangeOf } from './completion'
import { storedRows } from './storedRows'

const FIRST_MESSAGE = 1

/** Whether these rows are all that was asked for, or reach back to the first message. */
function isWhole(rows: readonly MarkedMessage[], { size, startVersion = 0, endVersion = 0 }: HistoryRequest) {
  if (rows.length < size && rows.at(-1)?.sessionVersion !== FIRST_MESSAGE) return false
  return rows.length >= endVersion - startVersion
}

/** Asks how far a conversation has come that is not in the list yet, and puts it there. */
async function addEntry({ id, type }: HistoryRequest) {
  const digests = KWIMCache.getDigestManager()
  const isCurrent = currentSession()
  const version = await ask(digests.getDigestVersion, { oppositeId: id, type }).catch(() => undefined)
  if (!version || !isCurrent()) return
  const { sessionVersion, readVersion: readedVersion } = version
  digests.updateCache({ id, type, dateline: KWIMCache.clock.now(), sessionVersion, readedVersion })
}

/** Where the time stands above a message is known once its neighbours are there, and has to be before it is drawn. */
function cacheStored(rows: readonly MarkedMessage[], readedVersion: number, { id }: HistoryRequest) {
  const messages = KWIMCache.getMessageManager()
  const loaded = rows.flatMap(
    row => messages.parseDBmessage(row, { readed: row.sessionVersion <= readedVersion }) ?? [],
  )
  messages.updateRemoveMessage(id)
  void KWIMCache.database.message.completeTexts(rows)
  return loaded
}

async function showStored(rows: readonly MarkedMessage[], readedVersion: number, request: HistoryRequest) {
  const messages = KWIMCache.getMessageManager()
  const loaded = cacheStored(rows, readedVersion, request)
  // with messages from the service their figures come by themselves
  if (mentionsIn(loaded).length) messages.getMessageStatRead({ id: request.id, ...rangeOf(loaded) })
  // answers take a line of their own, which would move the rows if it came after them
  await loadAnswers(loaded, request)
  request.success?.({})
  await completeMessages(loaded, request)
}

async function showRemote({ list }: History, request: HistoryRequest) {
  const messages = KWIMCache.getMessageManager()
  const remoteList = list.flatMap(message => message ?? []).sort(compare)
  const loaded = remoteList.flatMap(message => messages.updateCache(message) ?? [])
  messages.updateRemoveMessage(request.id)
  request.success?.({ remoteList })
  void loadAnswers(loaded, request)
  await completeMessages(loaded, request)
}

/**
 * A page of a conversation is read from the local table, unless something is missing there. It is shown with the stored
 * answers to its mentions; what else belongs to its messages follows.
 */
export const getHistoryMessage: MessageHistory['getHistoryMessage'] = async given => {
  const request = { ...given, startVersion: given.startVersion && Math.max(given.startVersion, 0) }
  const { id, type, startVersion, endVersion, size, error } = request
  const query = { id, size, startVersion, endVersion }
  const messages = KWIMCache.getMessageManager()
  const entry = KWIMCache.getDigestManager().getConversation(id)
  const extra = { arg: { ...query, type }, minVersion: entry?.minVersion }
  logger.info({ message: 'getHistoryMessage 缓存历史消息:', extra })
  if (!entry) {
    await addEntry(request)
    return messages.getNoDigestMessage(request)
  }
  if (!entry.sessionVersion) return error?.()

  const isCurrent = currentSession()
  let rows
  try {
    rows = await storedRows(query)
  } catch (err) {
    logger.error({ message: '数据库消息读取异常: err=', extra: { err, params: query } })
    return error?.()
  }
  if (!isCurrent()) return error?.()
  const { readedVersion } = entry
  if (isWhole(rows, request)) return showStored(rows, readedVersion, request)
  if (rows.length && request.partly) {
    cacheStored(rows, readedVersion, request)
    request.partly()
  }
  messages.getRemoteMessage({
    ...query,
    type,
    readedVersion,
    success: history => (isCurrent() ? void showRemote(history, request) : error?.()),
    error,
  })
}
