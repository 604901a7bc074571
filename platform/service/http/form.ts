/*
 * Has the platform's own `Response` parse a multipart body that is already in memory, then sorts
 * the entries into text fields and files.
 */
import type { Received } from './call'
import { badRequest } from './reply'

export interface FormFile {
  name: string
  type: string
  data: Buffer
}

/** The parts of a multipart body: its fields, and its files in their order. */
export async function readForm({ headers, body }: Received) {
  const fields: Record<string, string> = {}
  const files: FormFile[] = []
  try {
    const form = await new Response(new Uint8Array(body), {
      headers: { 'Content-Type': headers['content-type'] ?? '' },
    }).formData()
    for (const [name, value] of form) {
      // Of fields with the same name the last one wins; files are all kept, without their field
      // names.
      if (typeof value === 'string') fields[name] = value
      else files.push({ name: value.name, type: value.type, data: Buffer.from(await value.arrayBuffer()) })
    }
  } catch {
    throw badRequest('表单内容无效')
  }
  return { fields, files }
}
