import type { SecretaryMessage } from '#common/hostedPages'
import { type Fields, numberIn, recordsOf, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import { CHAT_TYPE } from '#im/client'

/** Rows of the local table, or messages as the service keeps them. */
type Source = 'local' | 'server'

/** Who wrote a message. Groups and accounts name him behind the address of the conversation. */
function senderIdOf({ senderId, sender }: Fields): string {
  const text = textOf(senderId) || textOf(sender)
  const [address = '', member] = text.split('/')
  if (member === undefined) return /\d+/.exec(text)?.[0] ?? text
  const jidUtil = KWIMCache.chat.getJIDUtil()
  // a person's own address ends in the name of a device
  const isPerson = address.includes('@') && jidUtil.getChatTypeByJid(address) === CHAT_TYPE.CHAT
  return jidUtil.getID(isPerson ? address : member) ?? text
}

const idOf = ({ id, packetId }: Fields) => textOf(id) || textOf(packetId)

function secretaryMessage(row: Fields, source: Source, urgent: ReadonlySet<string>): SecretaryMessage {
  const senderId = senderIdOf(row)
  const sender = textOf(row.sender)
  const isLocal = source === 'local'
  // one's own messages to an account name it by its whole address
  const room = isLocal ? textOf(row.mucid) || textOf(row.oppositeId) : sender
  return {
    messageId: idOf(row),
    type: numberIn(row.contentType) ?? 0,
    roomId: KWIMCache.chat.getJIDUtil().getID(room) ?? '',
    rosterId: isLocal ? sender : senderId,
    date: numberIn(row.ts) || numberIn(row.dateline) || 0,
    direction: senderId === KWIMCache.chat.getUserID() ? 1 : 0,
    message: textOf(row.content),
    sessionVersion: numberIn(row.sessionVersion) ?? 0,
    isLargeText: Boolean(row.isLargeText),
    largeTextUrl: textOf(row.largeTextUrl),
    largeTextContent: textOf(row.largeTextContent),
    ...(urgent.has(idOf(row)) && { urgentFlag: 'beding' }),
  }
}

/** As the secretary's app reads messages, the oldest first. */
export async function toSecretaryMessages(
  rows: readonly object[],
  source: Source,
): Promise<SecretaryMessage[]> {
  const messages = recordsOf(rows)
  const ids = messages.map(idOf).filter(Boolean)
  const marked = ids.length ? await KWIMCache.database.urgent.queryUrgentByIds(ids) : []
  const urgent = new Set(marked?.filter(({ flag }) => flag === 'beding').map(({ id }) => id))
  return messages
    .map(message => secretaryMessage(message, source, urgent))
    .toSorted((one, other) => one.date - other.date)
}
