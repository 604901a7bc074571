import { escapePattern, htmlEscape } from '#common/text'
import type { ExtendErrorMsg } from '#http/loginRecords'

/** The service's text as text, with the pieces that it wants to stand out, and its line breaks. */
export function noticeMarkup({ content = '', highLight = [] }: ExtendErrorMsg) {
  const marked = highLight.filter(Boolean).map(escapePattern)
  const pieces = marked.length ? content.split(new RegExp(`(${marked.join('|')})`)) : [content]
  return pieces
    .map((piece, index) => {
      const text = htmlEscape(piece)
      return index % 2 ? `<span style="color: rgb(245, 5, 8)">${text}</span>` : text
    })
    .join('')
    .replaceAll('\\n', '<br>')
}
