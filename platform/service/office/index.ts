import { splitName } from '../library/entries'
import type { StoredFile } from '../im/files'
import { writePdf } from './pdf'
import { writeSheet } from './sheet'
import { writeSlides } from './slides'
import { writeWord } from './word'

const office = 'application/vnd.openxmlformats-officedocument'

const kinds: Record<string, { type: string; write: (text: string) => Buffer }> = {
  docx: { type: `${office}.wordprocessingml.document`, write: writeWord },
  xlsx: { type: `${office}.spreadsheetml.sheet`, write: writeSheet },
  pptx: { type: `${office}.presentationml.presentation`, write: writeSlides },
  pdf: { type: 'application/pdf', write: writePdf },
}

/** A text as a real file of the kind that its name says. What it says stays beside it, to be read and changed online. */
export function writeDocument(name: string, text: string): Omit<StoredFile, 'id'> {
  const kind = kinds[splitName(name).fileExt.toLowerCase()]
  if (!kind) return { name, type: 'text/plain', data: Buffer.from(text), thumbnail: null }
  return { name, type: kind.type, data: kind.write(text.trimEnd()), thumbnail: null, text }
}
