import { fieldsOf, recordsOf, textOf } from '#common/json'
import { cardOf, cardText } from '../cards'
import { contentKindOf, isText } from '../messageKinds'
import type { MessageData } from '../types'
import { readExtend } from './extend'

function textOrCard({ content, extend: given }: MessageData): string {
  const extend = readExtend(given)
  const answer = textOf(fieldsOf(recordsOf(extend.responses)[0]?.data).text)
  if (answer) return answer
  const card = cardOf(extend)
  return card ? cardText(card) : textOf(content)
}

/** What a message is found by; empty when it says nothing in words, or cannot be read. */
export function getMatchText(data: MessageData): string {
  try {
    if (isText(data.contentType)) return textOrCard(data)
    return contentKindOf(data.contentType).searchText?.(fieldsOf(data.content), data) ?? ''
  } catch {
    return ''
  }
}
