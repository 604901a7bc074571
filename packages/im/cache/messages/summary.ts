import { textOf } from '#common/json'
import { logger } from '#common/logger'
import { type Card, MESSAGE_CONTENT_TYPE, cardOf, cardText, isText } from '#im/client'
import type { IMMessage } from './message'
import { previewOf } from './preview'
import { onlySomeToRead } from './readers'

const revocation = ({ received, revoker }: IMMessage) =>
  received ? `${revoker?.name ?? ''}撤回了一条消息` : '你撤回了一条消息'

/** Without a digest of its own a card says what stands beside it; with one, that or its lines. */
function cardSummary(card: Card, { data: { content, extend } }: IMMessage): string {
  const { digestText, digestI18n, contentZone } = card
  const otherwise = textOf(content) || '发来一条消息'
  if (!digestText && !digestI18n) return otherwise
  if (typeof digestI18n === 'string') {
    try {
      JSON.parse(digestI18n)
    } catch (err) {
      logger.warn({ message: '摘要多语获取异常', extra: { err } })
    }
  }
  const text = cardText(card) || (contentZone ? '' : textOf(extend?.displayText))
  return text.replaceAll('\n', '') ? text : otherwise
}

/** One line that stands for the message where the message itself has no room. */
export function getMessageSummary(message?: IMMessage): string {
  if (!message) return ''
  const hidden = onlySomeToRead(message)
  if (hidden) return hidden
  const { contentType, extend } = message.data
  if (contentType === MESSAGE_CONTENT_TYPE.REVOCATION) return revocation(message)
  const card = isText(contentType) ? cardOf(extend) : undefined
  if (card) return cardSummary(card, message)
  const { highlight, digest } = previewOf(message)
  // Praise says enough without its tag.
  return isText(contentType) ? digest : highlight + digest
}
