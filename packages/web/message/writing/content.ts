import { ImageTextKind } from '#common/constants'
import type { EditorOperation, ImageEmbed } from './records'

const { ONLY_TEXT, ONLY_IMAGE, IMAGE_TEXT_MIXED } = ImageTextKind

export const imagesOf = (content: readonly EditorOperation[]): ImageEmbed[] =>
  content.flatMap(({ insert }) => (typeof insert === 'string' ? [] : [insert.image]))

/** The text without the pictures, as it was typed. */
export const textIn = (content: readonly EditorOperation[]) =>
  content.map(({ insert }) => (typeof insert === 'string' ? insert : '')).join('')

/** Only pictures part the texts. */
export function joinTexts(content: readonly EditorOperation[]) {
  const joined: EditorOperation[] = []
  for (const { insert } of content) {
    const last = joined.at(-1)
    if (typeof insert === 'string' && typeof last?.insert === 'string') last.insert += insert
    else joined.push({ insert })
  }
  return joined
}

/** What comes back stands before what was written since. */
export const putBefore = (since: readonly EditorOperation[], content: readonly EditorOperation[]) =>
  isEmpty(since) ? content : [...content, { insert: '\n' }, ...since]

/** An answer counts as text: it cannot travel with a picture alone. */
export function kindOf(content: readonly EditorOperation[], isReply = false) {
  if (!imagesOf(content).length) return ONLY_TEXT
  return isReply || textIn(content).trim() ? IMAGE_TEXT_MIXED : ONLY_IMAGE
}

export const isEmpty = (content: readonly EditorOperation[]) =>
  kindOf(content) === ONLY_TEXT && !textIn(content).trim()

/** The content in one line, for lists. */
export const digestOf = (content: readonly EditorOperation[]) =>
  joinTexts(content)
    .map(({ insert }) => (typeof insert === 'string' ? insert.trim() : '[图片]'))
    .join('')
