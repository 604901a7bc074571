import { favType } from '#common/constants'
import { type Fields, copyOf, fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { contentKindOf, extendKindOf, isText } from '#im/client'

interface KeptData {
  content?: unknown
  contentType?: number
  extend?: unknown
  [field: string]: unknown
}

/** The part of a message that is kept. */
interface KeptMessage {
  id?: string
  type?: string
  opposite?: { id?: string }
  data?: KeptData
}

export interface CollectionPayload {
  favType: number
  /** What the list of favourites shows. */
  content: string
  /** JSON text of the conversation and of what was said. */
  extra: string
  /** Of a picture beside a text. */
  objId?: string
}

/** Kind and name of the favourite; nothing for what cannot be one. */
function describe(data: KeptData): [kind: number, text: string] | undefined {
  const { favourite } = contentKindOf(data.contentType)
  if (favourite) return [favourite.type, favourite.name(fieldsOf(data.content), data)]
  if (!isText(data.contentType)) return
  const { title, content, displayText } = fieldsOf(data.extend)
  const kind = extendKindOf(data.extend).favourite
  if (kind) return [kind, textOf(title) || textOf(data.content)]
  return [favType.text, textOf(content) || textOf(title) || textOf(displayText) || textOf(data.content)]
}

/** Without what belongs to this computer, or to the conversation. */
function cleaned({ data = {} }: KeptMessage): Fields {
  const { content, extend, ...rest } = copyOf(data)
  const { id: _id, fileIco: _icon, location: _place, defaultIco: _other, ...kept } = fieldsOf(content)
  const { reply_message: _quoted, ...brought } = fieldsOf(extend)
  return {
    ...rest,
    atuser: [],
    content: typeof content === 'object' && !Array.isArray(content) ? kept : content,
    extend: typeof extend === 'object' && extend ? JSON.stringify(brought) : extend,
  }
}

/** What a favourite keeps of a message, or of a picture in it. Nothing for what cannot be one. */
export function buildCollectionPayload(
  message: KeptMessage,
  picture?: Fields,
): CollectionPayload | undefined {
  const { id, type, opposite, data = {} } = message
  const extend = fieldsOf(data.extend)
  const extraOf = (content: unknown) =>
    JSON.stringify({ chatId: opposite?.id, chatType: type, content: JSON.stringify(content) })
  if (picture && extend.extend_type === 'imageTextMessage') {
    const { from: _from, ...kept } = picture
    return {
      objId: `${id}${textOf(picture.size)}`,
      favType: favType.picture,
      content: textOf(picture.name),
      extra: extraOf({ content: kept }),
    }
  }
  const described = opposite?.id && data.content ? describe(data) : undefined
  if (!described) return
  const [kind, text] = described
  if (!text) logger.warn({ message: '收藏预解析内容为空', extra: { id } })
  return { favType: kind, content: text, extra: extraOf(cleaned(message)) }
}
