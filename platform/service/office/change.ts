/*
 * Writes online edits back into a docx, pptx or xlsx by replacing just the affected paragraphs or
 * cells in its XML. `changeDocument` picks an entry of `kinds` by the file's ending, gets
 * rewritten parts by path and lays them over the archive's own parts before zipping. Paragraphs
 * are found by a running number, so the counting here must match the `data-at` that `markupOf`
 * gives out: same pattern, same order, running on from slide to slide.
 */
import { splitName } from '../library/entries'
import { isFixed, levelOf, paragraphOf } from './markup'
import { xmlText } from './parts'
import { slideName, wordSigns, wordText } from './read'
import { columnOf, sheetName } from './readSheet'
import { numbered, openArchive, unzip } from './unzip'
import { attribute, elements, textsIn } from './xmlTexts'
import { zip } from './zip'

/** What somebody changed online. All else of the document stays as it was. */
export interface Changes {
  /** All paragraphs as they stand now, with the number that each had. New ones have that of the one they grew from. */
  paragraphs?: { at: number; text: string }[]
  /**
   * All three count from zero. `row` is the position among the rows that are there, not the number
   * in the row's `r`.
   */
  cells?: { sheet: number; row: number; column: number; text: string }[]
}

type Space = keyof typeof paragraphOf
const signs: Record<Space, [line: string, tab: string]> = {
  w: ['<w:br/>', '<w:tab/>'],
  a: ['', ''],
}

/** What stands where each paragraph was. */
function byPlace(paragraphs: NonNullable<Changes['paragraphs']>): Map<number, string[]> {
  const texts = new Map<number, string[]>()
  // Texts with the same number keep their order: the first takes the paragraph's place, the others
  // follow it. A number that is missing here means that the paragraph was removed.
  for (const { at, text } of paragraphs) texts.set(at, [...(texts.get(at) ?? []), text])
  return texts
}

/** A text in the look of another paragraph. */
function paragraph(like: string, text: string, space: Space): string {
  const first = (xml: string, name: string) => elements(xml, `${space}:${name}`)[0]?.whole ?? ''
  const look = first(like, 'pPr')
  // Looked up inside the first run, because a `pPr` can hold an `rPr` of its own, which is not
  // that of the words.
  const letters = first(elements(like, `${space}:r`)[0]?.content ?? '', 'rPr')
  const [line, tab] = signs[space]
  const part = (sign: string) => (sign ? `</${space}:t>${sign}<${space}:t xml:space="preserve">` : ' ')
  // Split before escaping, since `xmlText` drops line breaks and would escape the tags that the
  // joins put in.
  const content = text
    .split('\n')
    .map(one => one.split('\t').map(xmlText).join(part(tab)))
    .join(part(line))
  const start = space === 'w' ? '<w:t xml:space="preserve">' : '<a:t>'
  return `<${space}:p>${look}<${space}:r>${letters}${start}${content}</${space}:t></${space}:r></${space}:p>`
}

/** The paragraphs are counted from `from` on. A box or a cell keeps its last one, without words. */
function changeParagraphs(xml: string, space: Space, wanted: Map<number, string[]>, from = 0): string {
  let at = from
  // what follows a heading is none
  const common = xml.match(paragraphOf[space])?.find(one => /<w:r[ >]/.test(one) && !levelOf(one)) ?? ''
  return xml.replace(paragraphOf[space], (whole, offset: number) => {
    // Counts up for pictures and unchanged paragraphs too, or all later numbers would be off.
    const texts = wanted.get(at++) ?? []
    const known = textsIn(wordSigns(whole), `${space}:t`)
    // An unchanged paragraph goes back as it is, so runs with different looks survive. A rebuilt
    // one has a single run.
    if (isFixed(whole) || (texts.length === 1 && texts[0] === known)) return whole
    // The nearer cell tag before the paragraph decides. Outside tables both searches give -1, so
    // this is false.
    const isAlone = space === 'a' || xml.lastIndexOf('<w:tc>', offset) > xml.lastIndexOf('</w:tc>', offset)
    const left = texts.length || !(isAlone || whole.includes('<w:sectPr')) ? texts : ['']
    // A second `sectPr` would start another section, so copies go without it.
    const copied = levelOf(whole) ? common : whole.replace(/<w:sectPr[^]*?<\/w:sectPr>/, '')
    return left
      .map((text, index) =>
        text === known && !index ? whole : paragraph(index ? copied : whole, text, space),
      )
      .join('')
  })
}

/**
 * The reverse of `columnOf`: 0 is A, 25 is Z, and 27 gives A for 27 / 26 - 1 = 0 and B for the
 * rest of 1, so AB.
 */
const lettersOf = (column: number): string =>
  (column > 25 ? lettersOf(Math.floor(column / 26) - 1) : '') + String.fromCharCode(65 + (column % 26))

const cellWith = (place: string, look: string, text: string) => {
  const about = `r="${place}"${look && ` s="${look}"`}`
  if (!text) return `<c ${about}/>`
  // A number only if it prints back the same: "7" is one, while "007" and "1.50" stay text and
  // keep their digits.
  return String(Number(text)) === text
    ? `<c ${about}><v>${text}</v></c>`
    : `<c ${about} t="inlineStr"><is><t xml:space="preserve">${xmlText(text)}</t></is></c>`
}

/** Rows that are not there yet come behind the last one. */
function changeCells(xml: string, changes: NonNullable<Changes['cells']>): string {
  const rows = elements(xml, 'row')
  const last = Math.max(rows.length - 1, ...changes.map(({ row }) => row))
  let number = 0
  const lines = Array.from({ length: last + 1 }, (_, row) => {
    const known = rows[row]
    // Must run before untouched rows return, as the next row may count on from it. After rows 2
    // and 5, a new one is 6.
    number = Number(attribute(known?.about ?? '', 'r')) || number + 1
    const own = changes.filter(change => change.row === row)
    if (known && !own.length) return known.whole
    const cells = new Map<number, { whole: string; look: string }>()
    for (const { whole, about, content } of elements(known?.content ?? '', 'c')) {
      const place = attribute(about, 'r')
      const column = place ? columnOf(place) : cells.size
      const rest = about.replace(/ r="[^"]*"/, '')
      const named = `<c r="${lettersOf(column)}${number}"${rest}>${content}</c>`
      cells.set(column, { whole: place ? whole : named, look: attribute(about, 's') })
    }
    for (const { column, text } of own) {
      const look = cells.get(column)?.look ?? ''
      cells.set(column, { whole: cellWith(`${lettersOf(column)}${number}`, look, text), look })
    }
    // A map keeps the order of insertion, so a new B would otherwise stand behind C.
    const inOrder = [...cells].toSorted(([one], [other]) => one - other).map(([, { whole }]) => whole)
    // `spans` goes because a new cell may lie outside it.
    const about = (known?.about ?? '').replace(/ (?:r|spans)="[^"]*"/g, '')
    return `<row r="${number}"${about}>${inOrder.join('')}</row>`
  })
  return xml.replace(
    /<sheetData\s*\/>|<sheetData>[^]*<\/sheetData>/,
    () => `<sheetData>${lines.join('')}</sheetData>`,
  )
}

type Change = (parts: Map<string, string>, changes: Changes) => [path: string, xml: string][]

const kinds: Record<string, Change> = {
  docx: (parts, { paragraphs = [] }) => [
    [wordText, changeParagraphs(parts.get(wordText)!, 'w', byPlace(paragraphs))],
  ],
  pptx(parts, { paragraphs = [] }) {
    const wanted = byPlace(paragraphs)
    let from = 0
    return numbered(parts, slideName).map(([path, xml]) => {
      const changed = changeParagraphs(xml, 'a', wanted, from)
      // Counted in the slide as it was, since the wanted numbers refer to the old paragraphs.
      from += [...xml.matchAll(paragraphOf.a)].length
      return [path, changed]
    })
  },
  xlsx: (parts, { cells = [] }) =>
    numbered(parts, sheetName).map(([path, xml], sheet) => {
      const own = cells.filter(cell => cell.sheet === sheet)
      return [path, own.length ? changeCells(xml, own) : xml]
    }),
}

/** The order in which formulas are worked out names those that are gone, too. Programs make it anew. */
const order = /<(?:Override|Relationship) [^>]*calcChain[^>]*\/>/g
/**
 * Other parts stay bytes: a picture read as UTF-8 would be spoiled.
 */
const withoutOrder = (path: string, part: Buffer) =>
  /^\[Content_Types\]|\.rels$/.test(path) ? part.toString('utf8').replace(order, '') : part

/** The document with the changes, and otherwise as it was. Nothing for kinds that are not changed in this way. */
export function changeDocument(name: string, data: Buffer, changes: Changes): Buffer | undefined {
  const kind = splitName(name).fileExt.toLowerCase()
  if (!Object.hasOwn(kinds, kind)) return undefined
  const changed = new Map(kinds[kind]!(unzip(data), changes))
  const parts = [...openArchive(data)].filter(([path]) => path !== 'xl/calcChain.xml')
  return zip(
    Object.fromEntries(parts.map(([path, read]) => [path, changed.get(path) ?? withoutOrder(path, read())])),
  )
}
