import { splitAtKeyword } from '#common/text'
import { xssFilter } from '#common/xssFilter'

const mark = (textContent: string) =>
  Object.assign(document.createElement('em'), { className: 'found', textContent })

/** Every second piece is what was searched for. */
const marked = (text: string, keywords: string) =>
  splitAtKeyword(text, keywords).map((piece, index) => (index % 2 ? mark(piece) : piece))

function isElement(name: string) {
  try {
    return !(document.createElement(name) instanceof HTMLUnknownElement)
  } catch {
    return false
  }
}

/** Without attributes, or with values for them. */
const tag = /^<\/?([a-z][^\s/>]*)(?:\s[^>]*=[^>]*|\s*\/?)>/i

/** People write "<R&D>" and "a<b" into their texts: what is no tag of an element is text. */
const withPlainBrackets = (markup: string) =>
  markup.replace(/<(?=\/?[a-z])/gi, (sign, at: number) => {
    const [, name] = tag.exec(markup.slice(at)) ?? []
    return name && isElement(name) ? sign : '&lt;'
  })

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
