import { copyOf, fieldsOf, fromJson, isRecord, readFields, textOf } from '#common/json'
import { type PlaceOnMap, buildStaticMapUrl } from '#common/messageText'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '#im/client'
import { KWIMCache } from '../cache'
import { IMGroup } from '../groups/group'
import type { MessageUpdate } from '../types'
import type { CachedMessageData, IMMessage } from './message'
import { IMAiAnswer } from './parts/aiAnswer'
import { merged } from './parts/merged'

const { TEXT, UNIVERSAL, FILE, SMALLVIDEO, REVOCATION, LOCATION } = MESSAGE_CONTENT_TYPE

/** Takes over what the message says now. A file, image or card keeps its kind, and what the update does not name. */
export function readBody(message: IMMessage, update: MessageUpdate): void {
  const { isLargeText, largeTextUrl, largeTextContent, data: given } = update
  if (isLargeText != null) message.isLargeText = Number(isLargeText) ? 1 : 0
  message.largeTextUrl = largeTextUrl || message.largeTextUrl
  const wholeText = typeof largeTextContent === 'string' ? fromJson(largeTextContent) : largeTextContent
  if (isRecord(wholeText)) message.largeTextContent = wholeText

  const body = typeof given === 'string' ? fromJson(given) : copyOf(given)
  if (!isRecord(body)) return
  const { content } = message.data
  if (!isRecord(content) || !isRecord(body.content)) {
    message.data = body as CachedMessageData
    return
  }
  Object.assign(content, body.content)
  if (body.contentType === REVOCATION) message.data.contentType = REVOCATION
}

/** Files get the picture of their kind, and a name that tells it. */
export function completeFile({ content, contentType }: CachedMessageData): void {
  if (!isRecord(content) || (contentType !== FILE && contentType !== SMALLVIDEO)) return
  const [name, type] = [textOf(content.name), textOf(content.type)]
  if (name && type && !name.includes('.')) Object.assign(content, { name: `${name}.${type}` })
  if (contentType === SMALLVIDEO) return
  const icons = KWIMCache.getConfig().FILE
  const defaultIco = icons.DEFAULT_ICO
  Object.assign(content, { defaultIco, fileIco: icons[`${type.toLowerCase()}.png`] ?? defaultIco })
}

/** In groups with an assistant, files come with a summary. Until it is there, the message says so. */
export function readFileSummary({ data, from }: IMMessage, { fileDigest }: MessageUpdate): void {
  const { content } = data
  if (!isRecord(content) || !content.fid) return
  if (!content.location) Object.assign(content, { location: '' })
  const { SUMMARY_SUPPORTED_FILE_TYPE, SUMMARY_FILE_SIZE_LIMIT } = KWIMCache.getConfig()
  const hasSummary =
    from instanceof IMGroup &&
    from.superFlag &&
    SUMMARY_SUPPORTED_FILE_TYPE.includes(textOf(content.type)) &&
    Number(content.size) <= SUMMARY_FILE_SIZE_LIMIT
  if (!hasSummary) return
  Object.assign(content, { fileDigest: fileDigest || content.fileDigest || '正在为您生成摘要总结...' })
}

/** A place shows its map. */
export function analysisLocation({ content, contentType }: CachedMessageData): void {
  if (contentType === LOCATION && isRecord(content)) buildStaticMapUrl(content as PlaceOnMap)
}

/** What an assistant makes of a message; the built-in one answers with a record, whose words become the text. */
export function analysisAi(message: IMMessage, update: MessageUpdate): void {
  const { id, received, type, from, data } = message
  if (!received) {
    if (update.ai) message.ai = merged(IMAiAnswer, message.ai, { ...update.ai, id })
    return
  }
  const isAnswer = type === CHAT_TYPE.CHAT && from?.id === KWIMCache.getConfig().AI.id
  if (!isAnswer || (data.contentType !== TEXT && data.contentType !== UNIVERSAL)) return
  const answer = readFields(data.content)
  if (!Object.keys(answer).length) return
  message.ai = merged(IMAiAnswer, message.ai, { ...answer, id })
  const { text, answers } = message.ai
  const words = answers?.[0]?.text || fieldsOf(text).title || text
  data.content = typeof words === 'string' ? words : JSON.stringify(words ?? '')
}
