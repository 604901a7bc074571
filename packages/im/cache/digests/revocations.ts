import { CHAT_TYPE, MESSAGE_CONTENT_TYPE, type ParsedMessage } from '#im/client'
import { KWIMCache } from '../cache'
import { hideMessage } from './counters'

/** The stored row of the conversation must not show what was taken back at the next start. */
export function storeRevokedPreview(messageId: string): void {
  const digests = KWIMCache.getDigestManager()
  const listed = digests.array.find(({ message }) => message?.id === messageId)
  const entry = listed && digests.getConversation(listed.id)
  if (!entry?.message) return
  const { id, type } = entry
  const { from, fromRoster, to, revoker, dateline, sessionVersion, data } = entry.message
  const room = { room: id, roster: fromRoster?.id, revokeUser: revoker?.id }
  const contentType = MESSAGE_CONTENT_TYPE.REVOCATION
  const lastMessage = {
    id: messageId,
    type,
    from: type === CHAT_TYPE.CHAT ? from?.id : room,
    to: to?.id,
    dateline,
    sessionVersion,
    data: { content: '', contentType, dateline, visibles: data.visibles },
  }
  void KWIMCache.database.digest.updateDigestInfo({ id, contentType, lastMessage })
}

/** Of messages that come from the service, those that were taken back meanwhile are not unread. */
export function countOutRevoked(
  conversationId: string,
  messages: readonly (ParsedMessage | undefined)[],
): void {
  const digests = KWIMCache.getDigestManager()
  const entry = digests.getConversation(conversationId)
  if (!entry?.unreadNum) return
  for (const message of messages) {
    if (message?.data.contentType !== MESSAGE_CONTENT_TYPE.REVOCATION) continue
    hideMessage(entry, message.id, message.sessionVersion ?? 0)
    digests.updateCache({ id: conversationId })
  }
}
