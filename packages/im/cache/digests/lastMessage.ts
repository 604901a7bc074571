import { EVERYBODY } from '#common/ids'
import { isRecord } from '#common/json'
import { lang } from '#common/language'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '#im/client'
import { KWIMCache } from '../cache'
import { IMMessage } from '../messages/message'
import { onlySomeToRead } from '../messages/readers'
import type { DigestUpdate, MessageUpdate } from '../types'
import { hideMessage } from './counters'
import type { IMDigest } from './digest'
import { previewOf } from '../messages/preview'

const isRevoked = ({ data }: IMMessage) => data.contentType === MESSAGE_CONTENT_TYPE.REVOCATION

/** Takes over the newest message, and what the row shows when the user may not see it or has deleted it. */
export function readMessages(entry: IMDigest, update: DigestUpdate): void {
  const { lastVisibleMsg, removeMsg } = update
  if (lastVisibleMsg && entry.type === CHAT_TYPE.GROUP_CHAT) {
    entry.lastVisibleMsg = lastVisibleMsg
    entry.dateline = lastVisibleMsg.dateline
  }
  if (removeMsg) {
    entry.removeMsg = removeMsg
    entry.dateline = removeMsg.dateline
  }
  takeMessage(entry, update)
  followMessage(entry)
  const { message } = entry
  if (message && !message.isVisible) {
    entry.dateline = entry.lastVisibleMsg?.dateline ?? entry.dateline
    hideMessage(entry, message.id, message.sessionVersion)
  }
  if (message?.deleteMsg && entry.removeMsg) entry.dateline = entry.removeMsg.dateline
  entry.updateSortTime()
}

/** An older message than the newest one changes nothing. */
function takeMessage(entry: IMDigest, { message: cached, lastMessage }: DigestUpdate): void {
  const parsed = isRecord(lastMessage) ? new IMMessage(lastMessage as MessageUpdate) : undefined
  const message = parsed ?? (cached instanceof IMMessage ? cached : undefined)
  if (!message) return
  // the user may have deleted it since the service was asked
  message.deleteMsg ||= Boolean(KWIMCache.getMessageManager().get(message.id)?.deleteMsg)
  if (message.sessionVersion < entry.sessionVersion) {
    // the newest one was deleted: a row that shows nothing yet, or an older one, shows the one before
    const shown = entry.message?.deleteMsg ? entry.removeMsg : (entry.message ?? entry.removeMsg)
    const isNewer = !shown || shown.sessionVersion < message.sessionVersion
    if (isNewer && (parsed || !(shown || entry.digest))) showInstead(entry, message)
    return
  }
  const held = entry.message
  // Of two records of one message the cached one is better: what becomes of the message is written there.
  const isBetter = !parsed && held && !isRevoked(held)
  if (!held || held.id !== message.id || isBetter || (isRevoked(message) && message.revoker)) {
    entry.message = message
  } else held.deleteMsg ||= message.deleteMsg
  entry.updateUniversalInfo(message)
}

function showInstead(entry: IMDigest, message: IMMessage): void {
  const { dateline } = message
  Object.assign(entry, { message: undefined, removeMsg: message, digest: '', dateline })
}

/** What the newest message says of the conversation. One that is no longer the newest is dropped. */
function followMessage(entry: IMDigest): void {
  const { message } = entry
  if (!message) return
  const { dateline, sessionVersion, data } = message
  entry.sessionVersion = Math.max(entry.sessionVersion, sessionVersion)
  entry.dateline = Math.max(entry.dateline, dateline)
  entry.updateSortTime()
  entry.minDateline = Math.min(dateline, entry.minDateline || entry.dateline)
  if (dateline > (entry.lastSerMsgTime ?? Infinity)) entry.lastReqSize = entry.lastSerMsgTime = undefined
  if (sessionVersion < entry.sessionVersion) {
    entry.message = undefined
    return
  }
  const mentioned = data.atuser?.some(id => id === EVERYBODY || id === KWIMCache.chat.getUserID())
  if (mentioned && !message.isRevoke && !isRevoked(message)) entry.atVersion = sessionVersion
  if (message.fromRoster?.isFollow) entry.followVersion = sessionVersion
}

/** The line of the row. It stays as it is while there is nothing better to show. */
export function updatePreview(entry: IMDigest): void {
  const { message } = entry
  if (message && !message.isVisible && !entry.lastVisibleMsg) {
    Object.assign(entry, { digest: '', highlight: '' })
    return
  }
  const hidden = message && onlySomeToRead(message)
  if (hidden) {
    Object.assign(entry, { digest: hidden, highlight: '' })
    return
  }
  const shown = shownMessage(entry)
  if (shown) Object.assign(entry, isRevoked(shown) ? revocation(entry, shown) : previewOf(shown))
}

function shownMessage({ digest, message, lastVisibleMsg, removeMsg }: IMDigest): IMMessage | undefined {
  if (!message && digest) return
  if (message && !message.isVisible) return lastVisibleMsg
  return !message || message.deleteMsg ? removeMsg : message
}

/** The screens write their own line, from the record of who took the message back. */
function revocation(entry: IMDigest, message: IMMessage) {
  const { sessionVersion, fromRoster, from, revoker: roster } = message
  const sender = fromRoster ?? KWIMCache.getRosterManager().get(from?.id ?? '')
  const revoker = roster && { id: roster.id, sessionVersion, roster, sender }
  const isOwn = roster?.id === KWIMCache.chat.getUserID()
  const who = entry.type === CHAT_TYPE.PUB_ACCOUNT ? entry.from : roster
  const digest = isOwn ? lang('你撤回了一条消息') : `${who?.name ?? ''}${lang('撤回了一条消息')}`
  return { digest, highlight: '', revoker: revoker ?? entry.revoker }
}
