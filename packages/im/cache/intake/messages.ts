import { authorOf, isTenantAssistant } from '#common/ids'
import { readFields, textOf } from '#common/json'
import { logger } from '#common/logger'
import type { NotifyRecord } from '#http/messageCenterRecords'
import { type DigestSummary, MESSAGE_CONTENT_TYPE, type ParsedMessage } from '#im/client'
import { KWIMCache } from '../cache'
import { askVersion } from '../digests/sync'
import type { IMMessage } from '../messages/message'
import { isAnother } from '../messages/origins'
import { keyOf } from '../messages/sequence'
import { IMNotifyMessage } from '../notifications/notifyMessage'

const roomOf = ({ from }: ParsedMessage) => (typeof from === 'string' ? undefined : from.room)

/** A message has arrived. The client has stored it already. */
export function onMessage(parsed: ParsedMessage, summary: DigestSummary): void {
  const messages = KWIMCache.getMessageManager()
  const digests = KWIMCache.getDigestManager()
  KWIMCache.countArrival()
  if (isAnother(parsed, summary.id)) {
    return logger.warn({ message: '消息id已被其他消息占用，不处理', extra: { messageId: parsed.id } })
  }
  let cached: IMMessage | undefined
  try {
    const wasListed = Boolean(digests.get(summary.id))
    cached = messages.updateCache(parsed)
    storeConversation(parsed, summary)
    if (!wasListed) askHowFarRead(summary)
  } catch (err) {
    logger.error({ message: '保存摘要失败', extra: { messageId: parsed.id, err } })
  }
  const message = cached ?? messages.newMessage(parsed)
  if (!message.isVisible) return
  const room = roomOf(parsed)
  if (room && isTenantAssistant(room)) return tellSecretaryMessage(room, parsed)
  if (message instanceof IMNotifyMessage && message.status === 'unread') countNotification(message)
  KWIMCache.callbacks.onMessage?.(message, parsed)
}

/** A conversation that was taken off the list may hold more that is unread. One on a list to come is counted there. */
function askHowFarRead({ id, sessionVersion }: DigestSummary): void {
  const digests = KWIMCache.getDigestManager()
  const entry = digests.getConversation(id)
  if (digests.isComplete && sessionVersion > 1 && entry?.isReadAssumed) askVersion(id, entry.type)
}

/** Keeps the row of the list. A message that is delivered late does not take it back. */
function storeConversation(
  { type, from }: Pick<ParsedMessage, 'type' | 'from'>,
  summary: DigestSummary,
): void {
  const { id, dateline, sessionVersion } = summary
  const entry = KWIMCache.getDigestManager().getConversation(id)
  if (!id || (entry && entry.sessionVersion > sessionVersion)) return
  void KWIMCache.database.digest.insertOrUpdateDigest({
    type,
    jid: id,
    rosterId: authorOf({ from }),
    state: 'exists',
    lastContactTime: entry?.dateline ?? dateline,
    ...(entry && {
      unreadNotVisibleMsgIds: entry.unreadNotVisibleMsgIds,
      // what is only assumed would count as known at the next start
      readedVersion: entry.isReadAssumed ? 0 : entry.readedVersion,
      contactReadedVersion: entry.contactReadedVersion,
    }),
    ...summary,
  })
  // a row that is stored already would count his own message as unread at the next start
  if (entry && entry.readedVersion >= sessionVersion) {
    void KWIMCache.database.digest.updateReadVersion({ room: id, readedVersion: sessionVersion })
  }
}

/** A row of the list shows one line. */
const longestPreview = 500

/** What the user has sent stands in the list at the next start, too, whether the service is there or not. */
export function storeSentMessage(message: IMMessage): void {
  const { id, opposite, type = 'chat', dateline, sessionVersion, data } = message
  const room = opposite?.id ?? ''
  const me = KWIMCache.chat.getUserID()
  const from = type === 'chat' ? me : { room, roster: me }
  const to = type === 'chat' ? room : me
  const isText = data.contentType === MESSAGE_CONTENT_TYPE.TEXT
  const preview = isText ? { ...data, content: textOf(data.content).slice(0, longestPreview) } : data
  const lastMsg = { id, type, from, to, dateline, sessionVersion, data: preview }
  const contentType = data.contentType ?? 0
  storeConversation({ type, from }, { id: room, lastMsg, contentType, sessionVersion, dateline })
}

function tellSecretaryMessage(room: string, parsed: ParsedMessage): void {
  const { callbacks: page } = KWIMCache
  if (!KWIMCache.getDigestManager().secretaryList.includes(room)) page.onReceiveNewSecretary?.()
  page.onSecretaryMessage?.(parsed)
}

function countNotification(message: IMNotifyMessage): void {
  const account = message.opposite?.id ?? ''
  const digests = KWIMCache.getDigestManager()
  const entry = digests.get(account)
  digests.recounts.note(account)
  if (entry) digests.updateNotifyUnreadNumCache(account, entry.unreadNum + 1, false)
  void KWIMCache.database.notify.insertNotify(noticeOf(message, account))
}

function noticeOf(message: IMNotifyMessage, room: string): NotifyRecord {
  const { dateline: ctime, data, notify } = message
  const { cateid, i18nData, webUrl, httpUrl, serviceCode, tenantId, templateId, zeqdata } = data.extend ?? {}
  return {
    notifyId: keyOf(message),
    room,
    ctime,
    status: 'UNREAD',
    content: textOf(data.content),
    appId: textOf(readFields(zeqdata).type),
    catid: textOf(cateid),
    title: notify?.title,
    serviceCode: textOf(notify?.srcData?.service_code) || textOf(serviceCode),
    tenantId: notify?.tenant_id || textOf(tenantId),
    templateId: textOf(templateId),
    webUrl: textOf(webUrl),
    httpUrl: textOf(httpUrl),
    i18nData,
    zeqData: zeqdata,
  }
}
