import { escaped } from '../http/markup'
import { numbered } from './unzip'
import { paragraphs, readBy, wordSigns } from './read'
import { textsIn } from './xmlTexts'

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
function levelOf(paragraph: string): number {
  const style = /<w:pStyle w:val="(?:heading ?)?([^"]*)"/i.exec(paragraph)?.[1] ?? ''
  if (/^[1-6]$/.test(style)) return Number(style)
  const size = Number(/<w:sz w:val="(\d+)"/.exec(paragraph)?.[1])
  return style === 'Title' || size >= 32 ? 1 : 0
}

function paragraph(xml: string): string {
  const content = [...xml.matchAll(/<w:r[ >][^]*?<\/w:r>/g)].map(([one]) => run(one)).join('')
  const level = levelOf(xml)
  if (level) return `<h${level}>${content.replace(/<\/?b>/g, '')}</h${level}>`
  const isItem = /<w:numPr>|<w:pStyle w:val="List/.test(xml)
  return `<p>${isItem ? '• ' : ''}${content}</p>`
}

/** A document as its reader expects to see it, without what only its own program can draw. */
export const markupOf = readBy({
  docx: parts =>
    [
      ...wordSigns(parts).matchAll(
        /<w:tbl>|<\/w:tbl>|<w:tr[ >]|<\/w:tr>|<w:tc>|<\/w:tc>|<w:p(?: [^>]*)?\/>|<w:p[ >][^]*?<\/w:p>/g,
      ),
    ]
      .map(([part]) => tableParts[part] ?? (part.startsWith('<w:tr') ? '<tr>' : paragraph(part)))
      .join(''),
  pptx: parts =>
    numbered(parts, /^ppt\/slides\/slide(\d+)\.xml$/)
      .map(slide => {
        const [title = '', ...lines] = paragraphs(slide, 'a').map(escaped)
        return `<h2>${title}</h2>${lines.map(line => `<p>${line}</p>`).join('')}`
      })
      .join('<hr>'),
})
