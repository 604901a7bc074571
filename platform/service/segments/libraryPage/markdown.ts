import MarkdownIt from 'markdown-it'

/** What a file holds of markup is text like any other. */
const markdown = new MarkdownIt({ html: false, linkify: true })
// names of files such as "README.md" are no addresses
markdown.linkify.set({ fuzzyLink: false })
const { renderer, utils } = markdown

/** What leads out of the document opens beside it. Other files and places within it have no address of their own. */
const linkTo = (address: unknown) =>
  /^(https?|mailto):/i.test(String(address))
    ? `<a href="${utils.escapeHtml(String(address))}" target="_blank" rel="noopener noreferrer">`
    : '<a>'

renderer.rules.link_open = (tokens, at) => linkTo(tokens[at]!.attrGet('href'))
/** A picture from elsewhere would tell its owner who reads. */
renderer.rules.image = (tokens, at) => {
  const { content } = tokens[at]!
  const address = String(tokens[at]!.attrGet('src'))
  return `${linkTo(address)}${utils.escapeHtml(content || address)}</a>`
}
renderer.rules.table_open = () => '<div class="markdown-table-wrap"><table>'
renderer.rules.table_close = () => '</table></div>'

const boxes: Record<string, string> = { '[ ] ': '☐ ', '[x] ': '☑ ', '[X] ': '☑ ' }
markdown.core.ruler.push('tasks', ({ tokens }) => {
  for (const [at, { children }] of tokens.entries()) {
    const [item, first] = [tokens[at - 2], children?.[0]]
    const box = item?.type === 'list_item_open' && first && boxes[first.content.slice(0, 4)]
    if (!box) continue
    item.attrSet('class', 'task')
    first.content = box + first.content.slice(4)
  }
})

/** Longer ones are read as they were written. */
const longest = 200_000

/** A text as its reader expects to see it, if it is written so. */
export const markdownOf = (fileExt: string, text: string | undefined): string | undefined =>
  text !== undefined && text.length <= longest && /^(md|markdown)$/i.test(fileExt)
    ? markdown.render(text)
    : undefined
