import { isAgent } from '#common/ids'
import { type Fields, fieldsOf, isRecord, recordsOf, textOf } from '#common/json'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '#im/client'
import { KWIMCache } from '../../cache'
import { cardLine } from '../preview'
import type { IMMessage } from '../message'

const { TEXT, FILE, IMAGE, REDPACKET, SMALLVIDEO, MERGEFORWARD, SINGLEGRAPHIC } = MESSAGE_CONTENT_TYPE
const { SHAREFILE, UNIVERSAL, MOREGRAPHIC, AUDO, LOCATION, SHARE } = MESSAGE_CONTENT_TYPE

/** The kinds come from outside. */
const own = <Value>(table: Record<string, Value>, kind: unknown): Value | undefined =>
  Object.hasOwn(table, textOf(kind)) ? table[textOf(kind)] : undefined

const contentTexts: Record<number, (content: Fields, message: IMMessage) => string> = {
  [TEXT]: (_, message) => textLine(message),
  [FILE]: ({ name }) => `[文件] ${textOf(name)}`,
  [IMAGE]: ({ isSticker, stickerName }) => (isSticker ? `[${textOf(stickerName) || '动画表情'}]` : '[图片]'),
  [REDPACKET]: ({ message }) => `[红包] ${textOf(message)}`,
  [SMALLVIDEO]: () => '[视频] ',
  [SINGLEGRAPHIC]: ({ title }) => textOf(title) || '[图文] ',
  [SHAREFILE]: ({ name }) => `[分享文件]${textOf(name)}`,
  [MOREGRAPHIC]: (_, { data }) => textOf(recordsOf(data.content)[0]?.title) || '[图文] ',
  [AUDO]: () => '[语音] ',
  [LOCATION]: ({ address }) => `[位置] ${textOf(address)}`,
  [SHARE]: () => '[分享] ',
  [MERGEFORWARD]: () => '[聊天记录] ',
  [UNIVERSAL]: (_, message) => universalLine(message),
}

const objectTags: Record<string, string> = { 25: '[日程] ', 1002: '[会议] ', 1046: '[任务] ' }

const saidIn = ({ content, title }: Fields) => textOf(content) || textOf(title)
const titled =
  (tag: string) =>
  ({ title }: Fields) =>
    tag + textOf(title)
const beans =
  (tag: string) =>
  ({ content }: Fields) =>
    tag + (textOf(content) || '0')
const honour = (extend: Fields, text: string) =>
  (extend.from_name ? `[${textOf(extend.from_name)}] ` : text) + saidIn(extend)
const link = titled('[链接] ')

/** By the kind of the record that comes with a text. `text` is what the message would show without it. */
const extendTexts: Record<string, (extend: Fields, text: string) => string> = {
  storyMessage: link,
  shareMessage: link,
  liveMessage: link,
  huaweiMeeting: link,
  lightAppMessage: link,
  cardMessage: titled('[名片] '),
  honourMessage: beans('[荣耀红包] '),
  honourRainMessage: beans('[金豆雨] '),
  honourPublicMessage: honour,
  honourShareMessage: honour,
}

function textLine({ data: { content, extend } }: IMMessage): string {
  if (!isRecord(extend)) return textOf(content)
  const { extend_type: kind, displayText, from_type: object } = extend
  const tag = own(objectTags, object)
  const groupApp = kind === 'chatGroupAppMessage' && '[群应用] '
  const text = tag ? tag + saidIn(extend) : groupApp || textOf(displayText) || textOf(content)
  const line = own(extendTexts, kind)
  if (line) return line(extend, text)
  return text || (isRecord(content) ? textOf(extend.title) || textOf(extend.content) : '')
}

function universalLine({ data: { content, extend } }: IMMessage): string {
  const { responses, extend_type: kind, displayText } = fieldsOf(extend)
  const answer = textOf(fieldsOf(recordsOf(responses)[0]?.data).text)
  if (answer) return answer
  if (kind === 'robotMessage' || kind === 'universalMessage') return cardLine(fieldsOf(extend), content)
  return textOf(displayText) || textOf(content)
}

/** In chats with accounts the user has written, unless an agent answers there. */
function writerOf({ type, from, fromRoster }: IMMessage): string {
  const isOwn = type === CHAT_TYPE.PUB_ACCOUNT && !isAgent(from?.id)
  const me = { id: KWIMCache.chat.getUserID() }
  const writer = isOwn ? KWIMCache.getRosterManager().updateCache(me) : (fromRoster ?? from)
  return writer?.name || ''
}

/** Who says what, in one line: the preview of a chat record is cut at its breaks. */
export function previewLine(message: IMMessage, fileName?: string): string {
  const { content, contentType } = message.data
  const fields = fieldsOf(content)
  const shown = fileName && contentType === FILE ? { ...fields, name: fileName } : fields
  const text = own(contentTexts, contentType)?.(shown, message) ?? ''
  return `${writerOf(message)}:${text.replace(/\n+$/, '')}`.replace(/\r?\n/g, ' ')
}
