import { splitName } from '../library/entries'
import { readSheet } from './readSheet'
import { numbered, unzip } from './unzip'
import { textsIn } from './xmlTexts'

export const paragraphs = (xml: string, space: 'w' | 'a') =>
  xml
    .split(`</${space}:p>`)
    .slice(0, -1)
    .map(paragraph => textsIn(paragraph, `${space}:t`))

export const wordText = 'word/document.xml'

/** Tabs and broken lines as the signs that they are. */
export const wordSigns = (xml: string): string =>
  xml.replaceAll('<w:tab/>', '<w:t>\t</w:t>').replace(/<w:(br|cr)(?: [^>]*)?\/>/g, '<w:t>\n</w:t>')

export const slideName = /^ppt\/slides\/slide(\d+)\.xml$/

type Readers = Record<string, (parts: Map<string, string>) => string>

/** Takes the one for the kind of the file. Nothing for other files, and for broken ones. */
export const readBy =
  (readers: Readers) =>
  (name: string, data: Buffer): string | undefined => {
    const kind = splitName(name).fileExt.toLowerCase()
    try {
      return Object.hasOwn(readers, kind) ? readers[kind]!(unzip(data)) : undefined
    } catch {
      return undefined
    }
  }

/** What a document of an office program says. */
export const readDocument = readBy({
  docx: parts =>
    // the cells of a table stand in one line
    paragraphs(
      wordSigns(parts.get(wordText)!).replace(/<\/w:p>\s*<\/w:tc>\s*<w:tc>/g, '<w:t>\t</w:t>'),
      'w',
    ).join('\n'),
  xlsx: readSheet,
  pptx: parts =>
    numbered(parts, slideName)
      .map(([, slide]) => paragraphs(slide, 'a').join('\n'))
      .join('\n\n'),
})
