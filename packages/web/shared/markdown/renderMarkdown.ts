import hljs from 'highlight.js/lib/common'
import MarkdownIt from 'markdown-it'
import { lang } from '#common/language'
import { remembered } from '#common/remembered'
import { URL_PATTERN } from '#web/base'
import { normalizeMarkdownFences, replaceUnsupported } from './fences'

/**
 * Text of agents as markup. It may hold markup of its own, so blocks of code are known by a mark that nobody outside of
 * this page can write.
 */
const mark = `code-${crypto.randomUUID()}`
const noticeMark = `notice-${mark}`

const markdown = new MarkdownIt({ html: true, linkify: false, typographer: true })
const { escapeHtml } = markdown.utils

/** The blocks of the text that is being rendered. */
let codes: string[] = []

function highlighted(code: string, language: string): string {
  if (!language || !hljs.getLanguage(language)) return escapeHtml(code)
  try {
    return hljs.highlight(code, { language, ignoreIllegals: true }).value
  } catch {
    return escapeHtml(code)
  }
}

markdown.renderer.rules.fence = (tokens, index) => {
  const { info, content } = tokens[index]!
  const language = info.trim().split(/\s/, 1)[0] ?? ''
  if (language === noticeMark) {
    return `<p class="markdown-unsupported"><i class="icon-stateless"></i>${escapeHtml(lang('暂不支持展示该消息格式'))}</p>`
  }
  const place = codes.push(content) - 1
  const label = escapeHtml(language.toLowerCase() || 'text')
  return (
    `<div class="markdown-code-block"><div class="markdown-code-block__header" data-block="${mark}" ` +
    `data-code-block-id="${place}"><span>${label}</span></div>` +
    `<pre><code class="hljs">${highlighted(content, language)}</code></pre></div>`
  )
}
markdown.renderer.rules.table_open = () => '<div class="markdown-table-wrap"><table>'
markdown.renderer.rules.table_close = () => '</table></div>'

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

const addressNames = ['href', 'src', 'xlink:href', 'poster', 'background']
const isWebOnly = (address: string) => {
  // browsers skip these signs within a scheme
  const scheme = /^[a-z][a-z\d+.-]*:/i.exec(address.replace(/[\s\p{Cc}]/gu, ''))?.[0]
  return !scheme || /^https?:$/i.test(scheme)
}

/** Links and pictures lead to the web alone, and no link knows the page that it stood on. */
function limitAddresses(markup: string): string {
  const { body } = new DOMParser().parseFromString(markup, 'text/html')
  for (const element of body.querySelectorAll(addressNames.map(name => `[${CSS.escape(name)}]`).join())) {
    for (const name of addressNames) {
      if (!isWebOnly(element.getAttribute(name) ?? '')) element.removeAttribute(name)
    }
  }
  for (const element of body.querySelectorAll('[srcset]')) element.removeAttribute('srcset')
  for (const link of body.querySelectorAll('a[href]')) {
    link.setAttribute('target', '_blank')
    link.setAttribute('rel', 'noopener noreferrer')
  }
  return body.innerHTML
}

export interface RenderedMarkdown {
  /** Still to be cleaned of scripts, as all markup from outside. */
  markup: string
  /** The texts of its code blocks, as they were written. */
  codes: string[]
}

export const renderMarkdown = remembered((text): RenderedMarkdown => {
  codes = []
  const notice = `\`\`\`${noticeMark}\n\`\`\``
  const markup = markdown.render(replaceUnsupported(normalizeMarkdownFences(text), notice))
  return { markup: limitAddresses(markup), codes }
}, 100)

/** Heads of the code blocks that were rendered here, and not written by somebody. */
export const codeHeads = (root: Element): NodeListOf<HTMLElement> =>
  root.querySelectorAll(`[data-block="${mark}"]`)
