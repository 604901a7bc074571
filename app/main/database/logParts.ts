const shownItems = 3
const secretName = /token|password|secret/i
/** A secret inside an address or inside JSON text, up to the end of its value. */
const secretInText = /((?:token|password|secret)\w{0,40}(?:=|\\*"\s*:\s*\\*"))[^&"\\\s]+/gi

const isError = (value: unknown): value is Error & { code?: unknown } => value instanceof Error

/**
 * A value as it may stand in the log: an error with its message, which would get lost on the way to the shell; a long
 * list by its first items; tokens and passwords without their values.
 */
export function loggable(value: unknown): unknown {
  if (typeof value === 'string') return value.replace(secretInText, '$1***')
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return value
  if (isError(value)) {
    const { name, message, code, stack } = value
    return { name, message, code, stack }
  }
  if (Array.isArray(value)) {
    const rest = value.length - shownItems
    return [...value.slice(0, shownItems).map(loggable), ...(rest > 0 ? [`… ${rest}`] : [])]
  }
  return Object.fromEntries(
    Object.entries(value).map(([key, field]) => [
      key,
      secretName.test(key) && field ? '***' : loggable(field),
    ]),
  )
}

const isId = (name: string) => /^id$|[a-z]Id$/.test(name)

/** The values of a statement as far as they help to find what went wrong with it: most are what members wrote to each other. */
export function idsAndSizes(value: unknown, name = ''): unknown {
  if (typeof value === 'string') return isId(name) ? value : `${value.length} 字`
  if (typeof value !== 'object' || value === null) return value
  if (ArrayBuffer.isView(value)) return `${value.byteLength} 字节`
  if (Array.isArray(value)) return value.map(item => idsAndSizes(item, name))
  return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, idsAndSizes(field, key)]))
}
