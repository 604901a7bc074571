import { type Time, formatBriefTime } from '#common/dateText'
import { lang } from '#common/language'
import { EXPRESSION_IMAGES } from './expressions'
import { messageTextToHtml } from './messageTextToHtml'

const codes = /\[([^[\]]+)\]/g

/** Some names stand with their brackets in the dictionary, others alone. */
function inLanguage(code: string, name: string) {
  const translated = lang(code)
  return translated === code ? `[${lang(name)}]` : translated
}

/** Names what stands in brackets, as codes of expressions do, in the user's language. */
export const langFilter = (text?: string) => text?.replace(codes, inLanguage) ?? ''

/** The same as markup: what has a drawing is drawn, in every language. */
export const previewToHtml = (text?: string, noLink = false) =>
  messageTextToHtml(
    text?.replace(codes, code => (code in EXPRESSION_IMAGES ? code : langFilter(code))) ?? '',
    noLink,
  )

export const formatMsgTime = (time: Time, brief = true) => (time ? formatBriefTime(time, { brief }) : '')
