import { escaped } from '../http/markup'
import { zip } from './zip'

const schemas = 'http://schemas.openxmlformats.org'
const relations = `${schemas}/officeDocument/2006/relationships`
export const spaces = {
  word: `xmlns:w="${schemas}/wordprocessingml/2006/main"`,
  sheet: `xmlns="${schemas}/spreadsheetml/2006/main" xmlns:r="${relations}"`,
  slides: `xmlns:p="${schemas}/presentationml/2006/main" xmlns:a="${schemas}/drawingml/2006/main" xmlns:r="${relations}"`,
}

/** Texts of a document may hold no control characters but the tab. */
export const xmlText = (text: string) => escaped(text.replace(/(?!\t)\p{Cc}/gu, ''))

export interface Part {
  /** What it is, such as "wordprocessingml.document.main". */
  type: string
  content: string
  /** The parts that it names as rId1, rId2 and so on: kind and path. */
  uses?: [kind: string, path: string][]
}

const xml = (content: string) => `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${content}`

const usesOf = (uses: [string, string][]) => {
  const lines = uses.map(
    ([kind, path], at) => `<Relationship Id="rId${at + 1}" Type="${relations}/${kind}" Target="/${path}"/>`,
  )
  return xml(`<Relationships xmlns="${schemas}/package/2006/relationships">${lines.join('')}</Relationships>`)
}

/** What all office files are: an archive of parts that know their kinds and one another. The first one is the document. */
export function joinParts(parts: Record<string, Part>): Buffer {
  const [document = ''] = Object.keys(parts)
  const types = Object.entries(parts).map(
    ([path, { type }]) =>
      `<Override PartName="/${path}" ContentType="application/vnd.openxmlformats-officedocument.${type}+xml"/>`,
  )
  const files: Record<string, string> = {
    '[Content_Types].xml': xml(
      `<Types xmlns="${schemas}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>${types.join('')}</Types>`,
    ),
    '_rels/.rels': usesOf([['officeDocument', document]]),
  }
  for (const [path, { content, uses }] of Object.entries(parts)) {
    files[path] = xml(content)
    if (uses) files[path.replace(/[^/]+$/, '_rels/$&.rels')] = usesOf(uses)
  }
  return zip(files)
}
