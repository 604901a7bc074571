import hljs from 'highlight.js/lib/common'
import MarkdownIt from 'markdown-it'
import { lang } from '#common/language'
import { remembered } from '#common/remembered'
import { shortenWords, withoutPictures } from '#common/writtenPictures'
import { URL_PATTERN, beginningOf, longestPart, xssFilter } from '#web/base'
import { normalizeMarkdownFences, replaceUnsupported } from './fences'

/**
 * Text of agents as markup. It may hold markup of its own, so blocks of code are known by a mark that nobody outside of
 * this page can write.
 */
const mark = `code-${crypto.randomUUID()}`
const noticeMark = `notice-${mark}`

const markdown = new MarkdownIt({ html: true, linkify: false, typographer: true })
const { escapeHtml } = markdown.utils

/** The blocks of the text that is being rendered: their code, and how the client draws them. */
let codes: string[] = []
let blocks: string[] = []

/** Stands for a block of the client's own until all else is cleaned. */
const place = (block: string) => `<p>${mark}-${blocks.push(block) - 1}</p>`

/** What colours take grows with the square of a word's length. */
const isTooLong = (code: string) => code.length > 10_000 || /\S{200}/.test(code)
/** In ms. So long the page may be busy with colours before it does something else. */
const mostForColours = 200
let spent = 0

function highlighted(code: string, language: string): string {
  if (!language || !hljs.getLanguage(language) || isTooLong(code) || spent > mostForColours)
    return escapeHtml(code)
  const since = performance.now()
  try {
    return hljs.highlight(code, { language, ignoreIllegals: true }).value
  } catch {
    return escapeHtml(code)
  } finally {
    if (!spent) setTimeout(() => (spent = 0))
    spent += performance.now() - since
  }
}

markdown.renderer.rules.fence = (tokens, index) => {
  const { info, content } = tokens[index]!
  const language = info.trim().split(/\s/, 1)[0] ?? ''
  if (language === noticeMark) {
    const notice = escapeHtml(lang('暂不支持展示该消息格式'))
    return place(`<p class="markdown-unsupported"><i class="icon-stateless"></i>${notice}</p>`)
  }
  const id = codes.push(content) - 1
  const label = escapeHtml(language.toLowerCase() || 'text')
  return place(
    `<div class="markdown-code-block"><div class="markdown-code-block__header" data-block="${mark}" ` +
      `data-code-block-id="${id}"><span>${label}</span></div>` +
      `<pre><code class="hljs">${highlighted(content, language)}</code></pre></div>`,
  )
}

const links = new RegExp(`(${URL_PATTERN.source})`, 'i')

// Before the typographic replacements, which would change addresses.
markdown.core.ruler.before('replacements', 'addresses', ({ tokens, Token }) => {
  for (const block of tokens) {
    if (block.type !== 'inline' || !block.children) continue
    let depth = 0
    block.children = block.children.flatMap(token => {
      if (token.type === 'link_open') depth++
      if (token.type === 'link_close') depth--
      if (token.type !== 'text' || depth) return token
      const pieces = token.content.split(links)
      if (pieces.length === 1) return token
      return pieces.flatMap((content, index) => {
        const text = new Token('text', '', 0)
        text.content = content
        if (index % 2 === 0) return content ? text : []
        const begin = new Token('link_open', 'a', 1)
        begin.attrs = [['href', content]]
        const end = new Token('link_close', 'a', -1)
        begin.info = end.info = 'auto'
        return [begin, text, end]
      })
    })
  }
})

/** The filter takes styles away. */
markdown.core.ruler.push('alignment', ({ tokens }) => {
  for (const cell of tokens) {
    const style = cell.type === 'th_open' || cell.type === 'td_open' ? cell.attrGet('style') : null
    if (style) cell.attrs = [['align', String(style).replace('text-align:', '')]]
  }
})

const elementsIn = (markup: string) => markup.match(/<\w/g)?.length ?? 0

/** How many elements of cleaned markup lie in each other. */
function depthOf(markup: string): number {
  let [depth, deepest] = [0, 0]
  for (const tag of markup.match(/<(?!br|hr|img)\/?\w/g) ?? []) {
    depth += tag.startsWith('</') ? -1 : 1
    deepest = Math.max(deepest, depth)
  }
  return deepest
}
/** Nobody writes more. */
const deepest = 100

/**
 * Puts the client's own blocks into the cleaned text, and makes its links reachable by keyboard. Nothing comes of a text
 * that would keep the page busy for long: it has more than an element for each two letters, which only a table or the
 * browser can have filled in, or too many in each other.
 */
function complete(markup: string, { length }: string): string | undefined {
  const most = Math.max(length, longestPart) / 2
  if (elementsIn(markup) > most) return
  const clean = xssFilter(markup)
  if (elementsIn(clean) > most || depthOf(clean) > deepest) return
  const template = document.createElement('template')
  template.innerHTML = clean
  const { content } = template
  for (const paragraph of content.querySelectorAll('p')) {
    const [before, block] = paragraph.textContent?.trim().split(`${mark}-`) ?? []
    if (block && !before) paragraph.outerHTML = blocks[Number(block)] ?? ''
  }
  for (const table of content.querySelectorAll('table')) {
    const wrap = document.createElement('div')
    wrap.className = 'markdown-table-wrap'
    table.replaceWith(wrap)
    wrap.append(table)
  }
  for (const link of content.querySelectorAll('[data-href]')) {
    link.setAttribute('role', 'link')
    link.setAttribute('tabindex', '0')
  }
  return template.innerHTML
}

export interface RenderedMarkdown {
  markup: string
  /** The texts of its code blocks, as they were written. */
  codes: string[]
}

/** No agent writes as much. */
const longest = 200_000

export const renderMarkdown = remembered((given): RenderedMarkdown => {
  const text = shortenWords(given, words => beginningOf(words, longest))
  codes = []
  blocks = []
  const notice = `\`\`\`${noticeMark}\n\`\`\``
  const markup = markdown.render(replaceUnsupported(normalizeMarkdownFences(text), notice))
  return {
    markup: complete(markup, withoutPictures(text)) ?? escapeHtml(text).replaceAll('\n', '<br>'),
    codes,
  }
}, 100)

/** Heads of the code blocks that were rendered here, and not written by somebody. */
export const codeHeads = (root: Element): NodeListOf<HTMLElement> =>
  root.querySelectorAll(`[data-block="${mark}"]`)
