import { type Fields, fieldsOf, readFields, recordsOf, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { type ChatType, MESSAGE_CONTENT_TYPE, type WireMessage } from '#im/client'
import type { Favourite } from './favourite'

const isFile = ({ contentType }: Fields) => Number(contentType) === MESSAGE_CONTENT_TYPE.FILE

/** The messages of a saved chat record, as they would come from the service. */
export function packetsOf({ data, chatId, chatType }: Favourite): WireMessage[] {
  return recordsOf(data.messages).map(packet => ({
    ...packet,
    type: (KWIMCache.chat.getJIDUtil().getChatTypeByJid(textOf(packet.from)) ||
      chatType ||
      packet.type) as ChatType,
    to: chatId || textOf(packet.to),
  }))
}

/** The same as messages. Those that the page knows stay as they are. */
export function messagesOf(favourite: Favourite): IMMessage[] {
  const messages = KWIMCache.getMessageManager()
  return packetsOf(favourite).flatMap(
    packet => messages.get(packet.id ?? '') ?? messages.turnMessageByPacket(packet) ?? [],
  )
}

export const filesOf = ({ data }: Favourite): Fields[] =>
  recordsOf(data.messages)
    .filter(isFile)
    .map(({ content, id }) => ({ ...fieldsOf(readFields(content).content), id }))
