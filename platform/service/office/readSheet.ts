import { numbered } from './unzip'
import { plain, textsIn } from './xmlTexts'

/** Of elements, those without content too: what they say of themselves, and what is in them. */
const elements = (xml: string, name: string) =>
  [...xml.matchAll(new RegExp(`<${name}\\b([^>]*?)(?:/>|>([^]*?)</${name}>)`, 'g'))].map(
    ([, about = '', content = '']) => ({ about, content }),
  )
const attribute = (about: string, name: string) => new RegExp(` ${name}="([^"]*)"`).exec(about)?.[1] ?? ''

/** The looks in which a number is a day. */
function looksOfDays(styles: string): Set<number> {
  const own = elements(styles, 'numFmt')
    .filter(({ about }) =>
      /[yd]/i.test(attribute(about, 'formatCode').replace(/&quot;.*?&quot;|\[.*?\]/g, '')),
    )
    .map(({ about }) => attribute(about, 'numFmtId'))
  const kinds = new Set([...own, '14', '15', '16', '17', '22'])
  const looks = elements(/<cellXfs[^]*?<\/cellXfs>/.exec(styles)?.[0] ?? '', 'xf')
  return new Set(looks.flatMap(({ about }, at) => (kinds.has(attribute(about, 'numFmtId')) ? at : [])))
}

/** Days are counted from the end of 1899. */
const dayOf = (count: number) => new Date(Date.UTC(1899, 11, 30) + Math.floor(count) * 86_400_000)

/** "C7" is in the third column. */
const columnOf = (place: string) =>
  [...place.replace(/\d/g, '')].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0) - 1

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
      cells[place ? columnOf(place) : cells.length] = valueOf(cell).replace(/[\t\r\n\f]+/g, ' ')
    }
    return Array.from(cells, text => text ?? '').join('\t')
  }
  return numbered(parts, /^xl\/worksheets\/sheet(\d+)\.xml$/)
    .map(sheet => elements(sheet, 'row').map(rowOf).join('\n'))
    .flatMap((rows, at) => (at ? (rows ? `\f${names[at] ?? ''}\n${rows}` : []) : rows))
    .join('\n')
}
