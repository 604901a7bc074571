import { type Fields, fieldsOf, textOf } from '#common/json'
import { xssFilter } from '#common/xssFilter'

export interface AnswerText {
  __html: string
  /** To be read aloud, or copied. */
  text: string
}

/** Markup as a person would read it out. */
function plainText(markup: string) {
  const page = new DOMParser().parseFromString(markup.replace(/<br\s*\/?>/gi, '\n'), 'text/html')
  return page.body.textContent ?? ''
}

/** An answer is markup; only the whole of it can be made safe. */
export function resolveHtmlAndText(data: Fields): AnswerText {
  const markup = textOf(data.text) || textOf(fieldsOf(data.showData).text)
  const __html = xssFilter(markup)
  return { __html, text: plainText(__html) }
}

/** Copies what a bubble says instead of its markup. */
export function handleContextCopy(event: ClipboardEvent, text: string) {
  // a selection is what the user has marked himself
  event.clipboardData?.setData('text/plain', getSelection()?.toString() || text)
  event.preventDefault()
}
