/** Reading what came from outside, whatever it is. */

export type Fields = Readonly<Record<string, unknown>>

/** Nobody puts so many records into each other. Whoever copied them would run out of memory. */
const deepest = 500

const isTooDeep = (value: unknown, left = deepest): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (!left || Object.values(value).some(member => isTooDeep(member, left - 1)))

/** A record with one of these of its own throws wherever a number or a text is made of it. */
const isTrap = (name: string) => name === 'toString' || name === 'valueOf' || name === '__proto__'
const withoutTraps = (name: string, value: unknown) => (isTrap(name) ? undefined : value)

/** Nothing for a text that is no JSON. */
export function fromJson(text: string): unknown {
  try {
    // the names can be written in numbers, too
    const value: unknown = JSON.parse(
      text,
      /toString|valueOf|__proto__|\\u/.test(text) ? withoutTraps : undefined,
    )
    // in a short text there is no room for so many
    return text.length > 2 * deepest && isTooDeep(value) ? undefined : value
  } catch {
    return undefined
  }
}

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Its fields, or none. */
export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {})

/** The fields of a record, or of the JSON text of one. */
export const readFields = (value: unknown): Fields =>
  fieldsOf(typeof value === 'string' ? fromJson(value) : value)

/** The records of a list whose other parts are of no use. */
export const recordsIn = <Item>(list: readonly Item[] | null | undefined): Item[] =>
  Array.isArray(list) ? (list as Item[]).filter(isRecord) : []

/** The fields of each part of a list. */
export const recordsOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.map(fieldsOf) : [])

/** Empty for whatever is no text and no number. */
export const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''

/** What a table says of a name that comes from outside. */
export const own = <Value>(table: Readonly<Record<string, Value>>, name: unknown): Value | undefined =>
  Object.hasOwn(table, textOf(name)) ? table[textOf(name)] : undefined

/** A copy that shares nothing with its source. Meant for JSON data, which `structuredClone` copies far slower. */
export function copyOf<Value>(value: Value): Value
export function copyOf(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(copyOf)
  const copy: Record<string, unknown> = {}
  for (const key of Object.keys(value)) if (!isTrap(key)) copy[key] = copyOf((value as Fields)[key])
  return copy
}

/** Without the fields that are absent. */
export const givenFields = <Record extends object>(record: Record) =>
  Object.fromEntries(
    Object.entries(record).filter(([, value]) => value !== undefined && value !== null),
  ) as Partial<Record>

/** A number, or the text of one. Nothing for whatever is neither. */
export function numberIn(value: unknown): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined
  return typeof value === 'string' && value.trim() ? numberIn(Number(value)) : undefined
}

export const flagIn = (value: unknown): boolean | undefined =>
  typeof value === 'boolean' ? value : undefined

export const textIn = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)
