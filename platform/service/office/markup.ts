import { escaped } from '../http/markup'
import { readBy, slideName, wordSigns, wordText } from './read'
import { numbered } from './unzip'
import { textsIn } from './xmlTexts'

/** The paragraphs of a text, or of a slide. */
export const paragraphOf = {
  w: /<w:p(?: [^>]*?)?(?:\/>|>[^]*?<\/w:p>)/g,
  a: /<a:p(?: [^>]*?)?(?:\/>|>[^]*?<\/a:p>)/g,
}

/** With a picture or a box in it, it is left as it is. */
export const isFixed = (paragraph: string): boolean => /<w:(?:drawing|pict|object)\b|<mc:/.test(paragraph)

const tableParts: Record<string, string> = {
  '<w:tbl>': '<div class="markdown-table-wrap"><table>',
  '</w:tbl>': '</table></div>',
  '</w:tr>': '</tr>',
  '<w:tc>': '<td>',
  '</w:tc>': '</td>',
}

const run = (xml: string) => {
  const text = escaped(textsIn(xml, 'w:t')).replaceAll('\n', '<br>')
  return /<w:b(?: w:val="(?:1|true|on)")?\/>/.test(xml) ? `<b>${text}</b>` : text
}

/** Some programs name the styles of headings, others set large letters. */
export function levelOf(paragraph: string): number {
  const style = /<w:pStyle w:val="(?:heading ?)?([^"]*)"/i.exec(paragraph)?.[1] ?? ''
  if (/^[1-6]$/.test(style)) return Number(style)
  const size = Number(/<w:sz w:val="(\d+)"/.exec(paragraph)?.[1])
  return style === 'Title' || size >= 32 ? 1 : 0
}

/** Which one it is goes with it: so it is found again when somebody has changed it. */
function paragraph(xml: string, at: number): string {
  const content = [...xml.matchAll(/<w:r[ >][^]*?<\/w:r>/g)].map(([one]) => run(one)).join('')
  const level = levelOf(xml)
  const place = isFixed(xml) ? 'contenteditable="false"' : `data-at="${at}"`
  if (level) return `<h${level} ${place}>${content.replace(/<\/?b>/g, '')}</h${level}>`
  const isItem = /<w:numPr>|<w:pStyle w:val="List/.test(xml)
  return `<p ${place}${isItem ? ' class="item"' : ''}>${content}</p>`
}

const wordParts = new RegExp(`<w:tbl>|</w:tbl>|<w:tr[ >]|</w:tr>|<w:tc>|</w:tc>|${paragraphOf.w.source}`, 'g')

/** A document as its reader expects to see it, without what only its own program can draw. */
export const markupOf = readBy({
  docx(parts) {
    let at = 0
    return [...wordSigns(parts.get(wordText)!).matchAll(wordParts)]
      .map(([part]) => tableParts[part] ?? (part.startsWith('<w:tr') ? '<tr>' : paragraph(part, at++)))
      .join('')
  },
  pptx(parts) {
    let at = 0
    const line = (xml: string, first: boolean) => {
      const name = first ? 'h2' : 'p'
      return `<${name} data-at="${at++}">${escaped(textsIn(xml, 'a:t'))}</${name}>`
    }
    return numbered(parts, slideName)
      .map(([, slide]) =>
        [...slide.matchAll(paragraphOf.a)].map(([xml], index) => line(xml, !index)).join(''),
      )
      .join('<hr>')
  },
})
