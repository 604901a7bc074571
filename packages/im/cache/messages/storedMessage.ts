import type { ChatType, ParsedMessage } from '#im/client'
import type { StoredMessage } from '#im/database'
import { KWIMCache } from '../cache'

/** Reads a stored row as if it had just arrived. */
export function parseRow(row: Partial<StoredMessage>): ParsedMessage | undefined {
  const { mucid, oppositeId, sender, senderId = '', revoker, type } = row
  const me = KWIMCache.chat.getUserID()
  const isFromOther = type !== 'chat' || senderId.split('.', 1)[0] === oppositeId
  const packet = {
    ...row,
    type: type as ChatType,
    mucid: mucid || oppositeId,
    sender: sender || senderId,
    revokeUser: revoker,
    to: isFromOther ? me : oppositeId,
  }
  return KWIMCache.chat.parseMessageBody(packet, packet.type)
}
