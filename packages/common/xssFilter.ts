import DOMPurify from 'dompurify'
import { withoutKnots } from './bearableText'
import { logger } from './logger'
import { pictureAddress } from './pictureAddress'
import { remembered } from './remembered'
import { htmlEscape } from './text'

const listOf = (names: string) => names.split(' ')

/** What texts are written with, as Markdown knows it: words, lists, tables and pictures. */
const elements = listOf(
  'a b i u s p br hr em del ins sub sup code span font mark small strong div pre blockquote img h1 h2 h3 h4 h5 h6 ul ' +
    'ol li dl dt dd table caption thead tbody tfoot tr th td',
)
const attributes = listOf('src alt title start align colspan rowspan')

/** The client's own marks: links, expressions, words that were searched for, blocks of code. */
const marks = listOf('class style draggable role tabindex data-href data-text data-block data-code-block-id')

/** So many places may the cells of a text take that span several. The browser lays out each of them. */
const mostSpanned = 10_000
let spanned = 0

function maySpan(cell: Element): boolean {
  if (!(cell instanceof HTMLTableCellElement)) return false
  // without a number of rows it goes on to the last one
  const places = spanned + cell.colSpan * (cell.rowSpan || mostSpanned)
  if (places > mostSpanned) return false
  spanned = places
  return true
}

// without a document there are no hooks
if (DOMPurify.isSupported) {
  DOMPurify.addHook('uponSanitizeAttribute', (element, attribute) => {
    if (attribute.attrName === 'src') attribute.attrValue = pictureAddress(attribute.attrValue)
    if (/^(?:col|row)span$/.test(attribute.attrName)) attribute.keepAttr = maySpan(element)
  })
}

const letterMarks = /<(b|big|code|em|font|i|nobr|s|small|strike|strong|tt|u)(?=[\s/])[^>]*>?/gi
const mostKinds = 10

/**
 * The browser goes on with marks of letters that nobody closes in each paragraph that follows: with three of a kind at
 * most, where each with attributes of its own is another kind. Where there are many, they go without.
 */
const withFewKinds = (markup: string) =>
  (markup.match(letterMarks)?.length ?? 0) > mostKinds ? markup.replace(letterMarks, '<$1>') : markup

interface Limits {
  ALLOWED_ATTR: string[]
  ALLOWED_URI_REGEXP: RegExp
}

const same = (markup: string) => markup

function filter(limits: Limits, prepare = same, finish = same) {
  const options = { ALLOWED_TAGS: elements, ALLOW_DATA_ATTR: false, ALLOW_ARIA_ATTR: false, ...limits }
  const clean = remembered(markup => {
    spanned = 0
    return withoutKnots(finish(DOMPurify.sanitize(prepare(markup), options)))
  }, 300)
  return (markup: unknown) => {
    if (typeof markup !== 'string') return markup
    if (!/[<&]/.test(markup)) return withoutKnots(markup)
    try {
      // without a document it would hand everything back uncleaned
      if (DOMPurify.isSupported) return clean(markup)
    } catch (error) {
      logger.error({ message: '标签过滤失败', extra: { error } })
    }
    return htmlEscape(withoutKnots(markup))
  }
}

/** The browser follows no link from outside: whoever shows one answers the click. */
function holdLinks(markup: string): string {
  if (!markup.includes(' href=')) return markup
  const template = document.createElement('template')
  template.innerHTML = markup
  for (const link of template.content.querySelectorAll('[href]')) {
    const address = link.getAttribute('href')!.trim()
    link.removeAttribute('href')
    if (link.localName === 'a' && !/^data:/i.test(address)) link.setAttribute('data-href', address)
  }
  return template.innerHTML
}

type Filter = <Value>(markup: Value) => Value extends string ? string : Value

/**
 * Makes markup from outside safe to show. It is content: it runs nothing, restyles nothing, asks for nothing, and says
 * only what it shows. Its links wait in `data-href` for `openClickedLink`. What is no text comes back as it is; what
 * cannot be cleaned comes back as text.
 */
export const xssFilter = filter(
  {
    ALLOWED_ATTR: [...attributes, 'href'],
    ALLOWED_URI_REGEXP: /^(?:https?:|mailto:|data:image\/|(?![a-z][a-z\d+.-]*:))/i,
  },
  withFewKinds,
  holdLinks,
) as Filter

/** The same for what the client has put together itself. What in it came from outside has passed `xssFilter`. */
export const ownMarkup = filter({
  ALLOWED_ATTR: [...attributes, ...marks],
  ALLOWED_URI_REGEXP: /^(?!(?:javascript|vbscript|data(?!:image\/)):)/i,
}) as Filter
