import { authorOf } from '#common/ids'
import { fromJson, isRecord, numberIn, textOf } from '#common/json'
import { logger } from '#common/logger'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE, type Push } from '#im/client'
import { KWIMCache } from '../../cache'
import { hideMessage } from '../../digests/counters'
import { currentSession } from '../../session'
import { takeDeleted } from '../deletion'
import { type Origin, cachedOrigin, originsOf } from '../../messages/origins'
import { isTakenBack, mayRevoke, storeRevocation } from '../../messages/revoking'
import { type PushHandlers, textsIn } from './handler'

const messages = () => KWIMCache.getMessageManager()
const page = () => KWIMCache.callbacks

/** Where a message was taken back. Seen from its reader, a single chat is named by the writer. */
function placeOf(push: Push, revoker: string): string {
  const { type, from, attributes } = push
  const account = type === CHAT_TYPE.PUB_ACCOUNT && typeof from === 'string' ? from : ''
  const named = (typeof from === 'string' ? '' : from.room) || attributes.receiver || account
  return named === KWIMCache.chat.getUserID() ? revoker : named
}

/** Of a message that is not here yet, members may speak in their own conversations. It is looked at when it comes. */
function claimedOrigin({ type, from }: Push, conversationId: string, revoker: string): Origin {
  const isThere = typeof from !== 'string' || conversationId === revoker
  return { conversationId, type, writer: isThere ? revoker : '' }
}

async function revoke(push: Push): Promise<void> {
  const { attributes } = push
  const id = textOf(attributes.packetId)
  if (!id) return
  const revoker = authorOf(push)
  const conversationId = placeOf(push, revoker)
  const isCurrent = currentSession()
  const known = cachedOrigin(id) ?? (await originsOf([id])).get(id)
  if (!isCurrent()) return
  const origin = known ?? claimedOrigin(push, conversationId, revoker)
  const isAllowed = mayRevoke(origin, conversationId, revoker)
  if (!(isAllowed ?? (await isTakenBack(id, conversationId)))) {
    return logger.warn({ message: '无权撤回该消息，不处理', extra: { id, conversationId } })
  }
  takeBack(push, id, conversationId, revoker)
  storeRevocation(id, revoker + KWIMCache.chat.getAppkey())
  page().onMessageRevoked?.(attributes)
}

/** The entry counts the message out of what is unread, once. */
function takeBack({ type, attributes }: Push, id: string, conversationId: string, revoker: string): void {
  const digests = KWIMCache.getDigestManager()
  const entry = digests.getConversation(conversationId)
  if (entry?.state !== 'exists') return
  const message = messages().get(id)
  const contentType = message?.data.contentType
  if (!message || (contentType && contentType !== MESSAGE_CONTENT_TYPE.REVOCATION)) {
    const sessionVersion = numberIn(attributes.sessionVersion)
    // what is hidden is stored, and stays out of the count after the next start
    hideMessage(entry, id, sessionVersion ?? 0)
    digests.updateCache({
      id: conversationId,
      type,
      revokeVersion: sessionVersion,
      revoker: { id: revoker, sessionVersion },
    })
  }
  messages().updateRevokeMessage(id, revoker, conversationId)
}

/** The user has deleted messages on another device. */
async function removeMessages({ attributes }: Push): Promise<void> {
  const conversationId = textOf(attributes.chatId).split('.', 1)[0]!
  const named = textsIn(attributes.packetIds)
  if (!conversationId || !named.length) return
  const isCurrent = currentSession()
  const origins = await originsOf(named)
  if (!isCurrent()) return
  const ids = named.filter(id => (origins.get(id)?.conversationId ?? conversationId) === conversationId)
  if (!ids.length) return
  takeDeleted(conversationId, ids)
}

export const messagePushes: PushHandlers = {
  revoke,
  revokedbymucowner: revoke,
  removeMessage: removeMessages,

  /** Somebody has read a message that mentions members of a group. */
  statRead(push) {
    const { packetId, statRead, readCount, occupantCount } = push.attributes
    const id = textOf(packetId)
    if (!messages().get(id)) return
    messages().readings.note(id)
    const readStatus = {
      statRead: numberIn(statRead),
      readCount: numberIn(readCount),
      occupantCount: numberIn(occupantCount),
    }
    const message = messages().updateCache({ id, readStatus })
    if (message) page().onMessageStatReadChanged?.(message, push)
  },

  /** Somebody has answered a mention with the quick reply. */
  atReply({ attributes }) {
    const id = textOf(attributes.packetId)
    if (!id) return
    const { selfReply } = attributes
    const reply = {
      ts: numberIn(attributes.ts) ?? 0,
      // where it is left out, it is as it was
      selfReply: selfReply == null ? undefined : Boolean(selfReply),
      replyMem: textsIn(attributes.replyMem),
      total: numberIn(attributes.total),
    }
    messages().updateCache({ id, replyInfo: { packetId: id, ...reply } })
    void KWIMCache.database.message.updateMessgeReply({ data: [{ id, ...reply }] })
  },

  intelligentAnalysis(push) {
    const { messageId, intelligentAnalysisResult: result } = push.attributes
    const id = textOf(messageId)
    const ai = typeof result === 'string' ? fromJson(result) : undefined
    if (!isRecord(ai) || !messages().get(id)) return
    const message = messages().updateCache({ id, ai })
    if (message) page().onIntelligentAnalysis?.(message, push)
  },

  /** The summary of a file is there. */
  library_summary({ attributes }) {
    const fid = textOf(attributes.fid)
    if (messages().filesList.get(fid)) {
      messages().updateCacheByFid(fid, { fileDigest: textOf(attributes.summary) })
    }
  },
}
