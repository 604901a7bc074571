import { isAssistant } from '#common/ids'
import { type Fields, fieldsOf, isRecord, readFields, recordsOf, textOf } from '#common/json'
import { MESSAGE_CONTENT_TYPE, cardText } from '#im/client'
import type { IMMessage } from './message'

/** One line for a message. The tag stands in front of it. */
export interface Preview {
  digest: string
  highlight: string
}

type Line = string | Preview

const line = (digest: string): Preview => ({ digest, highlight: '' })
/** The kinds come from outside. */
const own = <Value>(table: Record<string, Value>, kind: unknown): Value | undefined =>
  Object.hasOwn(table, textOf(kind)) ? table[textOf(kind)] : undefined
const titled = ({ title }: Fields, otherwise = '') => textOf(title) || otherwise
const { TEXT, FILE, IMAGE, REDPACKET, SMALLVIDEO, MERGEFORWARD, SINGLEGRAPHIC, SHAREFILE } =
  MESSAGE_CONTENT_TYPE
const { UNIVERSAL, UNREAL, MOREGRAPHIC, AUDO, LOCATION, SHARE } = MESSAGE_CONTENT_TYPE

/** By the kind of the content. */
const contentLines: Record<number, (content: Fields, message: IMMessage) => Line> = {
  [TEXT]: (_, message) => textLine(message),
  [UNIVERSAL]: (_, message) => textLine(message),
  [FILE]: ({ name }) => `[文件]${textOf(name)}`,
  [IMAGE]: ({ isSticker, stickerName }) => (isSticker ? `[${textOf(stickerName) || '动画表情'}]` : '[图片]'),
  [REDPACKET]: ({ message }) => ({ digest: textOf(message), highlight: '[红包]' }),
  [SMALLVIDEO]: () => '[视频]',
  [MERGEFORWARD]: () => '[聊天记录]',
  [SINGLEGRAPHIC]: (article, { data }) => titled(article, titled(data, '[图文]')),
  [SHAREFILE]: ({ name }) => `[分享文件]${textOf(name)}`,
  [UNREAL]: () => '',
  [MOREGRAPHIC]: (_, { data }) => titled(recordsOf(data.content)[0] ?? {}, '[图文]'),
  [AUDO]: () => '[语音]',
  [LOCATION]: ({ address }) => `[位置]${textOf(address)}`,
  [SHARE]: () => '[分享]',
}

export function previewOf(message: IMMessage): Preview {
  const { content, contentType } = message.data
  const shown = own(contentLines, contentType)?.(fieldsOf(content), message) ?? '[新消息]'
  return typeof shown === 'string' ? line(shown) : shown
}

/** Assistants send their text inside a record. */
function plainText({ from, data: { content } }: IMMessage): string {
  const text = textOf(content)
  return isAssistant(from?.id) ? textOf(readFields(text).content ?? text) : text
}

/** Objects of other applications, by their `from_type`. */
const objectTags: Record<string, string> = { 25: '[日程]', 1002: '[会议]', 1046: '[任务]' }

const link = (extend: Fields) => `[链接]${titled(extend)}`
export const cardLine = ({ customData }: Fields, content: unknown): string => {
  const text = cardText(customData)
  return (text.replaceAll('\n', '') && text) || textOf(content) || '发来一条消息'
}

/** Praise with gold beans. */
const honour = (highlight: string) => (extend: Fields) => ({
  digest: textOf(extend.content) || titled(extend),
  highlight,
})
const honourFrom = (extend: Fields) => {
  const name = textOf(extend.from_name)
  return honour(name && `[${name}]`)(extend)
}

/** By the kind of the record that comes with a text. */
const extendLines: Record<string, (extend: Fields, content: unknown) => Line> = {
  robotMessage: cardLine,
  universalMessage: cardLine,
  storyMessage: link,
  shareMessage: link,
  liveMessage: link,
  huaweiMeeting: link,
  lightAppMessage: link,
  businessMessage: link,
  tencentMessage: link,
  cardMessage: extend => `[名片]${titled(extend)}`,
  honourMessage: honour('[荣耀红包]'),
  honourRainMessage: honour('[金豆雨]'),
  honourPublicMessage: honourFrom,
  honourShareMessage: honourFrom,
}

function textLine(message: IMMessage): Line {
  const { content, extend } = message.data
  if (!isRecord(extend)) return plainText(message)
  const line = own(extendLines, extend.extend_type)
  if (line) return line(extend, content)

  const tag = own(objectTags, extend.from_type)
  if (tag) return tag + (textOf(extend.content) || titled(extend))
  const { extend_type: kind, displayText, customData } = extend
  if (kind === 'chatGroupAppMessage') return '[群应用]'
  const applied = kind === 'applyFileMessage' && textOf(readFields(customData).applyName)
  return applied || textOf(displayText) || textOf(content) || titled(extend, textOf(extend.content))
}
