import { queryText } from './address'

export const contentTypeHeader = 'Content-Type'

export const ContentTypes = {
  JSON: 'application/json',
  FORM: 'application/x-www-form-urlencoded',
  FORMDATA: 'multipart/form-data',
  OCTETSTREAM: 'application/octet-stream',
} as const

function formOf(fields: object) {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) {
    if (value === undefined || value === null) continue
    if (value instanceof Blob) form.append(name, value)
    else form.append(name, typeof value === 'object' ? JSON.stringify(value) : String(value))
  }
  return form
}

/** The body as it travels, by the content type of the headers. Forms, files and texts are in that shape already. */
export function transformRequestBody(body: unknown, headers: Record<string, unknown>): unknown {
  if (typeof body !== 'object' || body === null) return body
  if (body instanceof FormData || body instanceof Blob) return body
  const name = Object.keys(headers).find(key => key.toLowerCase() === 'content-type')
  const type = String((name && headers[name]) ?? '').toLowerCase()
  if (type.startsWith(ContentTypes.FORM)) return queryText(body)
  if (type.startsWith(ContentTypes.FORMDATA)) return formOf(body)
  if (type.startsWith(ContentTypes.JSON)) return JSON.stringify(body)
  return body
}
