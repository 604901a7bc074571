import { fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { MESSAGE_CONTENT_TYPE, cardText } from '#im/client'
import { previewOf } from './preview'
import type { IMMessage } from './message'
import { onlySomeToRead } from './readers'

const revocation = ({ received, revoker }: IMMessage) =>
  received ? `${revoker?.name ?? ''}撤回了一条消息` : '你撤回了一条消息'

/** Without a digest of its own a card says what stands beside it; with one, that or its lines. */
function cardSummary({ data: { content, extend = {} } }: IMMessage): string {
  const { digestText, digestI18n, contentZone } = fieldsOf(extend.customData)
  const otherwise = textOf(content) || '发来一条消息'
  if (!digestText && !digestI18n) return otherwise
  if (typeof digestI18n === 'string') {
    try {
      JSON.parse(digestI18n)
    } catch (err) {
      logger.warn({ message: '摘要多语获取异常', extra: { err } })
    }
  }
  const text = cardText(extend.customData) || (Array.isArray(contentZone) ? '' : textOf(extend.displayText))
  return text.replaceAll('\n', '') ? text : otherwise
}

/** One line that stands for the message where the message itself has no room. */
export function getMessageSummary(message?: IMMessage): string {
  if (!message) return ''
  const hidden = onlySomeToRead(message)
  if (hidden) return hidden
  const { contentType, extend } = message.data
  if (contentType === MESSAGE_CONTENT_TYPE.REVOCATION) return revocation(message)
  const isText = contentType === MESSAGE_CONTENT_TYPE.TEXT || contentType === MESSAGE_CONTENT_TYPE.UNIVERSAL
  const kind = fieldsOf(extend).extend_type
  if (isText && (kind === 'robotMessage' || kind === 'universalMessage')) return cardSummary(message)
  const { highlight, digest } = previewOf(message)
  // Praise says enough without its tag.
  return isText ? digest : highlight + digest
}
