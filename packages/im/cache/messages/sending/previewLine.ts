/*
 * Makes the single line that stands for a message in the preview of a chat record: the writer's
 * name, a colon and what was said. The content type decides who words the second half: texts and
 * universal messages have their own functions here, and the others use the recordLine of their
 * kind. Breaks at the end are dropped and those inside become spaces, so "a\nb\n" ends as "a b"
 * and cannot split the preview.
 */
import { isClaw } from '#common/ids'
import { fieldsOf, isRecord, recordsOf, textOf } from '#common/json'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE, cardLine, contentKindOf, extendKindOf, isCard } from '#im/client'
import { KWIMCache } from '../../cache'
import type { IMMessage } from '../message'
import { objectTagOf } from '../preview'

function textLine({ data: { content, extend } }: IMMessage): string {
  if (!isRecord(extend)) return textOf(content)
  const { recordLine, isWeak } = extendKindOf(extend)
  const said = textOf(extend.content) || textOf(extend.title)
  const tag = objectTagOf(extend)
  const text = tag ? `${tag} ${said}` : textOf(extend.displayText) || textOf(content)
  // A weak kind gives way to the tag, while any other kind with a recordLine words the line itself
  // and receives the text found so far.
  if (recordLine && !(tag && isWeak)) return recordLine(extend, text)
  return text || (isRecord(content) ? textOf(extend.title) || textOf(extend.content) : '')
}

function universalLine({ data: { content, extend } }: IMMessage): string {
  const { responses, displayText } = fieldsOf(extend)
  // Only the first response counts, and its text goes before the card and the display text.
  const answer = textOf(fieldsOf(recordsOf(responses)[0]?.data).text)
  if (answer) return answer
  return isCard(extend) ? cardLine(extend, content) : textOf(displayText) || textOf(content)
}

function lineOf(message: IMMessage, fileName?: string): string {
  const { data } = message
  if (data.contentType === MESSAGE_CONTENT_TYPE.TEXT) return textLine(message)
  if (data.contentType === MESSAGE_CONTENT_TYPE.UNIVERSAL) return universalLine(message)
  // The new name is for files only; for other types a given name has no effect.
  const isRenamed = fileName && data.contentType === MESSAGE_CONTENT_TYPE.FILE
  const content = { ...fieldsOf(data.content), ...(isRenamed && { name: fileName }) }
  return contentKindOf(data.contentType).recordLine?.(content, data) ?? ''
}

/** In chats with accounts the user has written, unless a claw answers there. */
function writerOf({ type, from, fromRoster }: IMMessage): string {
  const isOwn = type === CHAT_TYPE.PUB_ACCOUNT && !isClaw(from?.id)
  const me = { id: KWIMCache.chat.getUserID() }
  // Elsewhere the member of the group goes before the sender, who may stand for the whole room.
  const writer = isOwn ? KWIMCache.getRosterManager().updateCache(me) : (fromRoster ?? from)
  return writer?.name || ''
}

/** Who says what, in one line: the preview of a chat record is cut at its breaks. */
export const previewLine = (message: IMMessage, fileName?: string): string =>
  `${writerOf(message)}:${lineOf(message, fileName).replace(/(?<!\n)\n+$/, '')}`.replace(/\r?\n/g, ' ')
