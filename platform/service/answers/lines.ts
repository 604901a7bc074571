/** What a text says in one place, and the heading above it. */
export interface Line {
  text: string
  heading?: string
  /** One of several that stand below each other. */
  isItem?: boolean
}

/** The other cells of a row, each with the name of its column. */
export const tellRow = (columns: readonly string[], cells: readonly string[], named = 0): string =>
  cells
    .flatMap((cell, index) => (cell && index !== named ? [`${columns[index] ?? ''}：${cell}`] : []))
    .join('，')

const plain = (line: string) => line.replace(/^(?:[#>*-]+|\d+\.) /, '').trim()

const isItem = (line: string) => /^(?:[*-]|\d+\.) /.test(line)

/** A heading names what comes below it, and says nothing itself. */
const isHeading = (line: string) =>
  /^#+ /.test(line) || !/^(?:[>*-]|\d+\.) |[，。：:、；]/.test(line.replace(/^[一二三四五六七八九十]+、/, ''))

function linesOfTable([head = '', ...rows]: readonly string[]): Line[] {
  const columns = head.split('\t')
  return rows.map(row => {
    const cells = row.split('\t')
    return { text: `${cells[0]}，${tellRow(columns, cells)}`, isItem: true }
  })
}

/** Reads a text part by part. What stands alone in a part is the heading of the next one. */
export function linesOf(text: string): Line[] {
  const lines: Line[] = []
  let alone: string | undefined
  for (const part of text.split(/\n\s*\n/)) {
    const rows = part.split('\n').filter(row => row.trim())
    const [first] = rows
    if (!first) continue
    if (first.includes('\t')) {
      lines.push(...linesOfTable(rows))
      continue
    }
    const hasHeading = isHeading(first)
    if (hasHeading && alone) lines.push({ text: alone })
    const heading = hasHeading ? plain(first) : alone
    const said = hasHeading ? rows.slice(1) : rows
    lines.push(...said.map(row => ({ text: plain(row), heading, isItem: isItem(row) })))
    alone = said.length ? undefined : heading
  }
  return alone ? [...lines, { text: alone }] : lines
}
