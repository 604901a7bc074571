/** Reading what came from outside, whatever it is. */

export type Fields = Readonly<Record<string, unknown>>

/** Nothing for a text that is no JSON. */
export function fromJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Its fields, or none. */
export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {})
