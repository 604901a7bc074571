import type { ChatType, ParsedMessage } from '#im/client'
import { withinReason } from '#im/client/messages/withinReason'
import type { StoredMessage } from '#im/database'
import { KWIMCache } from '../cache'

/** What was stored before there was a limit is cut for good. */
function sensible(row: Partial<StoredMessage>): Partial<StoredMessage> {
  const { id, content, contentType } = withinReason(row)
  if (content === row.content || !id) return row
  void KWIMCache.database.message.updateMessageInfo({ id, content, contentType, matchText: '' })
  return { ...row, content, contentType }
}

/** Reads a stored row as if it had just arrived. */
export function parseRow(stored: Partial<StoredMessage>): ParsedMessage | undefined {
  const row = sensible(stored)
  const { mucid, oppositeId, sender, senderId, revoker, type } = row
  const me = KWIMCache.chat.getUserID()
  // earlier versions have left one of them empty
  const writer = KWIMCache.chat.getJIDUtil().getID(senderId || sender || '')
  const isFromOther = type !== 'chat' || writer === oppositeId
  const packet = {
    ...row,
    type: type as ChatType,
    mucid: mucid || oppositeId,
    sender: sender || senderId || '',
    revokeUser: revoker,
    to: isFromOther ? me : oppositeId,
  }
  return KWIMCache.chat.parseMessageBody(packet, packet.type)
}
