import { fieldsOf, recordsOf, textOf } from '#common/json'
import { KWIMCache, extendTypeOf } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE, customDataOf } from '#im/client'
import { senderOf } from '#web/shared/senders'
import { originalOf } from '#web/shared/pictures/address'
import { readPicture } from '#web/shared/pictures/pictureRecord'
import { type PictureEntry, showPictures } from '#web/shared/pictures/showPictures'

const authorOf = (message: IMMessage, sender = senderOf(message)) => ({
  id: sender?.id,
  name: sender?.name,
  photo: textOf(fieldsOf(sender).photo),
  dateline: message.dateline,
})

export function entryOf(message: IMMessage, content: unknown = message.data.content): PictureEntry {
  const { path, attachId, name, type, width = '', height = '', size = '' } = readPicture(content)
  return {
    id: message.id,
    path: originalOf(path),
    attachId,
    name,
    type,
    width,
    height,
    size,
    from: authorOf(message),
  }
}

const UNKNOWN = 200

/** The pieces of a message that holds texts and pictures. */
export const viewsOf = ({ data }: IMMessage) => recordsOf(customDataOf(data.extend).views)

/** The pictures between the texts of a message. */
const partsOf = (message: IMMessage): PictureEntry[] =>
  viewsOf(message)
    .filter(({ type }) => type === 'imageView')
    .map(({ data }) => entryOf(message, data))

/** All pictures of a conversation, in the order of its messages. */
export function getAllImgs(messages: readonly IMMessage[], conversationId?: string): PictureEntry[] {
  return messages.flatMap(message => {
    const { data, opposite, isVisible, revoker, deleteMsg } = message
    if (!isVisible || revoker || deleteMsg || (conversationId && opposite?.id !== conversationId)) return []
    if (extendTypeOf(message) === 'imageTextMessage') return partsOf(message)
    const { isSticker, path } = readPicture(data.content)
    if (data.contentType !== MESSAGE_CONTENT_TYPE.IMAGE || isSticker || !path) return []
    const entry = entryOf(message)
    return { ...entry, width: entry.width || UNKNOWN, height: entry.height || UNKNOWN }
  })
}

/** The messages that a picture is shown among: those of its chat record, or of its conversation. */
function neighboursOf({ opposite }: IMMessage, narrow?: boolean, recordId?: string): readonly IMMessage[] {
  const messages = KWIMCache.getMessageManager()
  if (narrow) return (recordId && messages.get(recordId)?.messages) || []
  return messages.getMessageList(opposite?.id)
}

type Place = { narrow?: boolean; narrowMsgId?: string; entityType?: number }

/** Shows the picture of a message, or the one of its pictures that is given. */
export function openPicture(
  message: IMMessage,
  { narrow, narrowMsgId, entityType }: Place,
  content = message.data.content,
) {
  if (!content) return
  const pictures = getAllImgs(neighboursOf(message, narrow, narrowMsgId), message.opposite?.id)
  showPictures(entryOf(message, content), pictures, entityType)
}

/** The picture that a message answers, alone. */
export function openQuotedPicture(message: IMMessage, entityType?: number) {
  const { reply } = message
  if (!reply) return
  const from = { ...authorOf(message, reply.from), dateline: reply.dateline }
  showPictures({ ...entryOf(message, reply.content.content), from }, [], entityType)
}
