import { EXPRESSION_IMAGES } from '#web/base'
import { inSourceLanguage } from './sending/sourceLanguage'

const lastCode = /\[[^[\]\n]+\]$/
const firstCode = /^\[[^[\]\n]+\]/

const isExpression = (code = '') => Object.hasOwn(EXPRESSION_IMAGES, inSourceLanguage(code))

/** How long the piece is that ends the text and goes as a whole: the code of an expression, or a picked name. */
export function tokenBefore(text: string, names: readonly string[]) {
  const code = lastCode.exec(text)?.[0]
  return isExpression(code) ? code!.length : mentionBefore(text, names)
}

/** How long the mention of a picked member is that ends the text, with its blank; 0 without one. */
export const mentionBefore = (text: string, names: readonly string[]) =>
  Math.max(0, ...names.filter(name => text.endsWith(`@${name} `)).map(name => name.length + 2))

/** How long the piece is that begins the text and goes as a whole; 0 without one. */
export function tokenAfter(text: string, names: readonly string[]) {
  const code = firstCode.exec(text)?.[0]
  if (isExpression(code)) return code!.length
  return Math.max(0, ...names.filter(name => text.startsWith(`@${name} `)).map(name => name.length + 2))
}

/** Looks like a list that others are to add themselves to: it says so, or has a numbered line below another one. */
export const looksLikeRelay = (text: string) => /接龙|.\n+\d+[.、，。,]/.test(text)

/**
 * What was typed after the "@" that stands before the cursor; nothing when there is none. Where it goes on behind a blank,
 * `isName` says whether it still means somebody.
 */
export function keywordBefore(text: string, isName: (typed: string) => boolean) {
  const typed = /@([^\s@][^\n@]*|)$/.exec(text)?.[1]
  return typed && /\s/.test(typed) && !isName(typed) ? undefined : typed
}
