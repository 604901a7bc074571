/** What ends a line when markup is read as text. */
const blocks =
  'p, div, li, ul, ol, pre, tr, table, blockquote, dl, dt, dd, caption, hr, h1, h2, h3, h4, h5, h6'

/** Stands between blocks: several of them in a row are one line break. */
const edge = '\u2029'

/** In markup, a line break between two words is a blank, and one between two cells or entries is nothing. */
function wordsIn(node: Text, isWritten: boolean, range?: Range): string {
  const text = node.data.slice(
    node === range?.startContainer ? range.startOffset : 0,
    node === range?.endContainer ? range.endOffset : undefined,
  )
  if (isWritten) return text
  return node.parentElement?.matches('table, thead, tbody, tfoot, tr, ul, ol')
    ? text.trim()
    : text.replace(/\s+/g, ' ')
}

/** A link is copied as its address where that is what it shows. */
const isAddress = (...texts: [address: string, shown: string]) => {
  const [address, shown] = texts.map(text => text.replace(/^https?:\/\//i, ''))
  return address === shown
}

function read(node: Node, isWritten: boolean, range?: Range): string {
  if (range && !range.intersectsNode(node)) return ''
  if (node instanceof Text) return wordsIn(node, isWritten, range)
  if (!(node instanceof Element)) return ''
  const { text, href, block } = node instanceof HTMLElement ? node.dataset : ({} as DOMStringMap)
  if (text !== undefined) return text
  // the name of a language above its code
  if (block !== undefined) return ''
  if (node.localName === 'br') return '\n'
  const isCode = isWritten || node.localName === 'pre'
  const inner = [...node.childNodes].map(child => read(child, isCode, range)).join('')
  if (href && isAddress(href, inner)) return href
  if (/^t[dh]$/.test(node.localName)) return `${inner.trim()}\t`
  return node.matches(blocks) ? edge + inner + edge : inner
}

/**
 * Shown markup as plain text, or what a selection holds of it: expressions as their codes, and blocks and rows of tables
 * on lines of their own.
 */
export function readableText(block: Element | DocumentFragment, range?: Range): string {
  const isMarkup = block instanceof DocumentFragment || block.matches('.markdown')
  const pieces = [...block.childNodes].map(child => read(child, !isMarkup, range))
  const text = pieces.join('').replace(/\s+/g, blanks => {
    const [first, ...others] = blanks.split(edge)
    return others.length ? `\n${others.at(-1)}` : first!
  })
  return isMarkup ? text.trim() : text
}
