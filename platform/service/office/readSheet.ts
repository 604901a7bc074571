/*
 * Turns the parts of a workbook into plain text. `readSheet` first collects the shared strings,
 * the looks that mean days and the sheet names, since cells and sheets refer to them by index.
 * Then it goes through sheets, rows and cells, where `valueOf` decides what each cell says.
 */
import { numbered } from './unzip'
import { attribute, elements, plain, textsIn } from './xmlTexts'

/** The looks in which a number is a day. */
function looksOfDays(styles: string): Set<number> {
  const own = elements(styles, 'numFmt')
    .filter(({ about }) =>
      /[yd]/i.test(attribute(about, 'formatCode').replace(/&quot;.*?&quot;|\[.*?\]/g, '')),
    )
    .map(({ about }) => attribute(about, 'numFmtId'))
  const kinds = new Set([...own, '14', '15', '16', '17', '22'])
  // A cell's `s` is an index into `cellXfs`, so the `xf` elements of other lists must not be
  // counted.
  const looks = elements(/<cellXfs[^]*?<\/cellXfs>/.exec(styles)?.[0] ?? '', 'xf')
  return new Set(looks.flatMap(({ about }, at) => (kinds.has(attribute(about, 'numFmtId')) ? at : [])))
}

/** Days are counted from the end of 1899. */
const dayOf = (count: number) => new Date(Date.UTC(1899, 11, 30) + Math.floor(count) * 86_400_000)

/** "C7" is in the third column. */
export const columnOf = (place: string) =>
  [...place.replace(/\d/g, '')].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0) - 1

export const sheetName = /^xl\/worksheets\/sheet(\d+)\.xml$/

/** Lines are rows, tabs part their cells. Each further sheet begins with a form feed and its name. */
export function readSheet(parts: Map<string, string>): string {
  const shared = elements(parts.get('xl/sharedStrings.xml') ?? '', 'si').map(({ content }) =>
    textsIn(content.replace(/<rPh[^]*?<\/rPh>/g, ''), 't'),
  )
  const days = looksOfDays(parts.get('xl/styles.xml') ?? '')

  function valueOf({ about, content }: { about: string; content: string }) {
    const [kind, value] = [attribute(about, 't'), textsIn(content, 'v')]
    if (kind === 's') return shared[Number(value)] ?? ''
    if (kind === 'inlineStr') return textsIn(content, 't')
    if (kind === 'b') return value === '1' ? 'TRUE' : 'FALSE'
    // Without a stored value the formula is shown. The lookahead keeps an empty cell from becoming
    // "=".
    if (!value) return textsIn(content, 'f').replace(/^(?=.)/, '=')
    const isDay = (!kind || kind === 'n') && days.has(Number(attribute(about, 's')))
    return isDay ? dayOf(Number(value)).toISOString().slice(0, 10) : value
  }
  const names = elements(parts.get('xl/workbook.xml') ?? '', 'sheet').map(({ about }) =>
    plain(attribute(about, 'name')),
  )

  const rowOf = ({ content }: { content: string }) => {
    const cells: string[] = []
    for (const cell of elements(content, 'c')) {
      const place = attribute(cell.about, 'r')
      // Placed by column, so skipped cells leave gaps. Tabs and line breaks within a value would
      // look like new cells or rows.
      cells[place ? columnOf(place) : cells.length] = valueOf(cell).replace(/[\t\r\n\f]+/g, ' ')
    }
    // `Array.from` visits the gaps too, which `map` would skip.
    return Array.from(cells, text => text ?? '').join('\t')
  }
  return numbered(parts, sheetName)
    .map(([, sheet]) => elements(sheet, 'row').map(rowOf).join('\n'))
    .map((rows, at) => (at ? `\f${names[at] ?? ''}\n${rows}` : rows))
    .join('\n')
}
