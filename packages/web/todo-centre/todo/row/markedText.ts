import { splitAtKeyword } from '#common/text'
import { xssFilter } from '#common/xssFilter'
import { withPlainBrackets } from '#web/shared/plainBrackets'

const mark = (textContent: string) =>
  Object.assign(document.createElement('em'), { className: 'found', textContent })

/** Every second piece is what was searched for. */
const marked = (text: string, keywords: string) =>
  splitAtKeyword(text, keywords).map((piece, index) => (index % 2 ? mark(piece) : piece))

/** Safe markup in which the text that was searched for stands out. Tags and entities are no text. */
export function markedText(markup: string, keywords = ''): string {
  const safe = xssFilter(withPlainBrackets(markup))
  if (!keywords) return safe
  const template = document.createElement('template')
  template.innerHTML = safe
  const walker = document.createTreeWalker(template.content, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  for (const text of texts) text.replaceWith(...marked(text.data, keywords))
  return template.innerHTML
}
