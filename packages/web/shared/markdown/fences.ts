/** Agents wrap whole answers into code blocks, and leave blocks open. This puts right what only looks like code. */

const opening = /^[ \t]{0,3}(`{3,})([^`]*)$/
const closing = /^[ \t]{0,3}(`{3,})[ \t]*$/
const tickRun = '```'

/** A block ends with as many ticks as it began with, or more. */
const closes = (line: string, ticks: string) => (closing.exec(line)?.[1] ?? '').startsWith(ticks)

const isBlank = (line: string) => !line.trim()

/** Cells of a table's row; nothing for other lines. */
function cellsOf(line = ''): string[] | undefined {
  const inner = line.trim().replace(/^\|/, '').replace(/\|$/, '').trim()
  if (!line.includes('|') || !inner.includes('|')) return
  return inner.split('|').map(cell => cell.trim())
}

const isDelimiter = (cell: string) => /^:?-{3,}:?$/.test(cell)

function isTable([head, delimiters, ...rows]: string[]): boolean {
  const columns = cellsOf(head)?.length
  const cells = cellsOf(delimiters)
  if (!columns || cells?.length !== columns || !cells.every(isDelimiter)) return false
  return rows.every(row => isBlank(row) || cellsOf(row)?.length === columns)
}

const listItem = /^\s*(?:[-*+]|\d+\.)\s+\S/
const rule = /^(?:---|\*\*\*|___)\s*$/
/** Lines that say by themselves that they are no code. */
const marks = [/^\s*#{1,6}\s+\S/, listItem, /^\s*>\s+\S/, /^\s*![^(]*\([^)]+\)/, rule]
const tag = /<[a-z][\w-]*[\s>]/i

const isMarkdown = (lines: string[]) =>
  isTable(lines) ||
  lines.some(line => marks.some(mark => mark.test(line))) ||
  (lines.some(line => /^\|.*\|$/.test(line.trim())) &&
    lines.some(line => cellsOf(line)?.every(isDelimiter))) ||
  tag.test(lines.join('\n'))

/** Without blank lines around it, and without the indentation that all its lines have. */
function trimmed(lines: string[]): string[] {
  const first = lines.findIndex(line => !isBlank(line))
  if (first < 0) return []
  const inner = lines.slice(first, lines.findLastIndex(line => !isBlank(line)) + 1)
  const indentation = (line: string) => (isBlank(line) ? Infinity : /^[ \t]*/.exec(line)![0].length)
  const common = inner.reduce((least, line) => Math.min(least, indentation(line)), Infinity)
  return inner.map(line => (isBlank(line) ? '' : line.slice(common)))
}

const wrappers = ['', 'md', 'markdown', 'table']
/** What an answer can end with: a fence behind it was left over. */
const ends = [/^#{1,6}\s/, /^(?:[-*+]|\d+\.)\s/, /^>\s/, /^!\[[^\]]*\]\(.+\)/, rule]

const isLeftOver = (info: string, above = '') =>
  wrappers.slice(0, 3).includes(info) && (Boolean(cellsOf(above)) || ends.some(end => end.test(above.trim())))

/** Takes the fences away that hold no code, and the one that has no partner. */
export function normalizeMarkdownFences(text: string): string {
  if (!text.includes(tickRun)) return text
  const lines = text.replace(/\r\n?/g, '\n').split('\n')
  const copied: string[] = []
  // an argument for each line would be too many for a long text
  const copy = (from: number, to: number) => lines.slice(from, to).forEach(line => copied.push(line))
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at]!
    const [, ticks = '', info = ''] = opening.exec(line) ?? []
    if (!ticks) {
      copied.push(line)
      continue
    }
    const language = (info.trim().split(/\s/, 1)[0] ?? '').toLowerCase()
    let end = at + 1
    while (end < lines.length && !closes(lines[end]!, ticks)) end++
    if (end === lines.length) {
      const above = copied.findLast(other => !isBlank(other))
      copy(isLeftOver(info.trim().toLowerCase(), above) ? at + 1 : at, end)
      break
    }
    const inner = trimmed(lines.slice(at + 1, end))
    if (inner.length && wrappers.includes(language) && isMarkdown(inner)) {
      if (copied.length && !isBlank(copied.at(-1)!)) copied.push('')
      for (const other of inner) copied.push(other)
      const next = lines[end + 1]
      if (next !== undefined && !isBlank(next)) copied.push('')
    } else copy(at, end + 1)
    at = end
  }
  return copied
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .replace(/\n+$/, '')
}

const foreign = 'echarts|custom:widget|custom:action|tools_config'
const foreignMark = new RegExp(`${tickRun}(?:${foreign})`)
const foreignBlock = new RegExp(`${tickRun}(?:${foreign})\\n[^]*?\\n${tickRun}`, 'g')

/** Whether there are blocks that only the agent's own page can show. */
export const hasUnsupportedFormat = (text: string): boolean => foreignMark.test(text)

/** Behind the last fence nothing is searched for its end. */
export function replaceUnsupported(text: string, notice: string): string {
  const lastFence = text.lastIndexOf(`\n${tickRun}`) + 1
  const end = lastFence && lastFence + tickRun.length
  return text.slice(0, end).replace(foreignBlock, () => notice) + text.slice(end)
}
