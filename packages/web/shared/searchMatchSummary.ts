import { type Fields, fromJson, isRecord, own, readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { MESSAGE_CONTENT_TYPE, isText } from '#im/client'

/** A message that a search has found. */
export interface SearchHit {
  contentType: number
  /** JSON text of the body. */
  content: string
  matchText?: string
}

const { FILE, IMAGE, SMALLVIDEO, MERGEFORWARD, AUDO, LOCATION } = MESSAGE_CONTENT_TYPE

const contents: Record<number, string> = {
  [FILE]: '文件',
  [IMAGE]: '图片',
  [SMALLVIDEO]: '视频',
  [MERGEFORWARD]: '聊天记录',
  [AUDO]: '语音',
  [LOCATION]: '位置',
}
/** What was found in them are no words of theirs. */
const wordless: number[] = [IMAGE, SMALLVIDEO, AUDO]

/** By the application that a text belongs to. */
const applications: Record<string, string> = { 25: '日程', 1046: '任务' }
const meetings = '1002'

const link = '链接'
const kinds: Record<string, string> = {
  chatGroupAppMessage: '群应用',
  cardMessage: '名片',
  storyMessage: link,
  shareMessage: link,
  liveMessage: link,
  huaweiMeeting: link,
  lightAppMessage: link,
  businessMessage: link,
  tencentMessage: link,
}

function extendOf(content: string): Fields {
  const body = fromJson(content)
  if (!isRecord(body)) {
    logger.warn({ message: '解析消息内容失败' })
    return {}
  }
  const { extend } = body
  if (typeof extend === 'string' && extend && !fromJson(extend))
    logger.warn({ message: '解析消息extend失败' })
  return readFields(extend)
}

function tagOfText(content: string): string {
  const { from_type, extend_type } = extendOf(content)
  // looked up with its brackets
  if (textOf(from_type) === meetings) return lang('[会议]')
  const name = own(applications, from_type) ?? own(kinds, extend_type)
  return name ? `[${lang(name)}]` : ''
}

/** What was found, in one line: the kind of the message, and the words that match. */
export function searchMatchSummary({ contentType, content, matchText = '' }: SearchHit): string {
  if (isText(contentType)) return tagOfText(content) + matchText
  const name = own(contents, contentType)
  if (!name) return matchText
  return `[${lang(name)}]${wordless.includes(contentType) ? '' : matchText}`
}
