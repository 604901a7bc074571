/**
 * How arguments and answers cross between the shell and the pages: JSON, in which bytes, dates and `undefined`
 * keep their kind. Functions and page elements are left out. Runs on both sides.
 */
type Tagged = { $: 'bytes' | 'date' | 'undefined' | 'record'; value?: unknown }

const isBytes = (value: unknown): value is ArrayBuffer | ArrayBufferView =>
  value instanceof ArrayBuffer || ArrayBuffer.isView(value)

/** Elements hang together with their whole document; a copy of one is never meant. */
const isElement = (value: object) => 'nodeType' in value && 'ownerDocument' in value

/** Most messages are plain JSON already, and this look is much cheaper than copying them. */
function needsTags(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return value === undefined
  if (Array.isArray(value)) return value.some(needsTags)
  if (isBytes(value) || value instanceof Date || isElement(value) || '$' in value) return true
  for (const key in value) {
    const member = (value as Record<string, unknown>)[key]
    if (typeof member === 'object' && member !== null && needsTags(member)) return true
  }
  return false
}

function tag(value: unknown): unknown {
  if (value === undefined) return { $: 'undefined' } satisfies Tagged
  if (typeof value !== 'object' || value === null) return value
  if (isBytes(value)) return { $: 'bytes', value: toBase64(value) } satisfies Tagged
  if (value instanceof Date) return { $: 'date', value: value.getTime() } satisfies Tagged
  if (Array.isArray(value)) return value.map(tag)
  if (isElement(value)) return { $: 'undefined' } satisfies Tagged
  const copy: Record<string, unknown> = {}
  for (const [key, member] of Object.entries(value)) if (member !== undefined) copy[key] = tag(member)
  return '$' in copy ? ({ $: 'record', value: copy } satisfies Tagged) : copy
}

function untag(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(untag)
  if ('$' in value) {
    const { $: kind, value: content } = value as Tagged
    if (kind === 'undefined') return undefined
    if (kind === 'bytes') return fromBase64(content as string)
    if (kind === 'date') return new Date(content as number)
    return untagMembers(content as Record<string, unknown>)
  }
  return untagMembers(value as Record<string, unknown>)
}

function untagMembers(record: Record<string, unknown>) {
  for (const key of Object.keys(record)) record[key] = untag(record[key])
  return record
}

interface Base64Bytes {
  toBase64(): string
}

function toBase64(value: ArrayBuffer | ArrayBufferView) {
  const bytes = ArrayBuffer.isView(value)
    ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
    : new Uint8Array(value)
  return typeof Buffer === 'undefined'
    ? (bytes as unknown as Base64Bytes).toBase64()
    : Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')
}

function fromBase64(text: string) {
  return typeof Buffer === 'undefined'
    ? (Uint8Array as unknown as { fromBase64(text: string): Uint8Array }).fromBase64(text)
    : new Uint8Array(Buffer.from(text, 'base64'))
}

/** A text that `read` turns back into a copy of the value. Tagged texts begin with an exclamation mark. */
export function write(value: unknown): string {
  return needsTags(value) ? `!${JSON.stringify(tag(value))}` : JSON.stringify(value)
}

export function read(text: string): unknown {
  return text.startsWith('!') ? untag(JSON.parse(text.slice(1))) : JSON.parse(text)
}
