/** A text that holds more than white space. */
export const isStringAndNotEmpty = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== ''

export const isNumber = (value: unknown): value is number => typeof value === 'number'

/**
 * Type test by name ("Array", "Object", "Date" …). "Number" is lenient: whatever converts to a finite number
 * passes, a numeric text and null among them.
 */
export function isWhateType(value: unknown, name: string): boolean {
  if (Object.prototype.toString.call(value) === `[object ${name}]`) return true
  if (name === 'Number') return typeof value !== 'symbol' && Number.isFinite(Number(value))
  return name === 'Function' && typeof value === 'function'
}
