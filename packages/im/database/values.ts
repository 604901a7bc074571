/** How records from outside become column values. */

/** The empty text for whatever is empty, JSON for records. */
export const textOf = (value: unknown) => {
  if (!value) return ''
  return typeof value === 'object' ? toJson(value) : String(value)
}

/** The empty text for what cannot be written as JSON. */
export function toJson(value: unknown): string {
  try {
    return JSON.stringify(value) ?? ''
  } catch {
    return ''
  }
}

/** 0 for whatever is no number. */
export function numberOf(value: unknown) {
  const number = Number(value)
  return Number.isFinite(number) ? number : 0
}

/** One record or a list of them, as a list. */
export const listOf = <Item>(value: Item | readonly Item[]) =>
  (Array.isArray(value) ? value : [value]) as readonly Item[]
