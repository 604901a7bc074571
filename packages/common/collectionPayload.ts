import { favType } from './constants'
import { type Fields, copyOf, fieldsOf, textOf } from './json'
import { logger } from './logger'

/** The part of a message that is kept. */
interface KeptMessage {
  id?: string
  type?: string
  opposite?: { id?: string }
  data?: { content?: unknown; contentType?: number; extend?: unknown; [field: string]: unknown }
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

const linkTypes: unknown[] = ['storyMessage', 'shareMessage', 'liveMessage', 'urlMessage']

/** Content type → kind of favourite, and the field that names it. */
const kinds: Record<number, [kind: number, field: string]> = {
  4: [favType.file, 'name'],
  8: [favType.picture, 'name'],
  10: [favType.video, 'name'],
  17: [favType.file, 'name'],
  64: [favType.voice, 'name'],
  128: [favType.position, 'address'],
}

function describe(content: unknown, contentType: number, extend: Fields): [kind: number, text: string] {
  const kind = kinds[contentType]
  if (kind) return [kind[0], textOf(fieldsOf(content)[kind[1]])]
  if (contentType === 15) return [favType.merge, textOf(content)]
  const { extend_type: type, title, content: said, displayText } = extend
  if (type === 'cardMessage') return [favType.carte, textOf(title) || textOf(content)]
  if (linkTypes.includes(type)) return [favType.link, textOf(title) || textOf(content)]
  return [favType.text, textOf(said) || textOf(title) || textOf(displayText) || textOf(content)]
}

const hasKind = (contentType: number) => contentType in kinds || [2, 15, 18].includes(contentType)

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
  const { content, contentType } = data
  if (!opposite?.id || !content || !contentType || !hasKind(contentType)) return
  const [kind, text] = describe(content, contentType, extend)
  if (!text) logger.warn({ message: '收藏预解析内容为空', extra: { id } })
  return { favType: kind, content: text, extra: extraOf(cleaned(message)) }
}
