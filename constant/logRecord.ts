import type { LogRecord } from '#constant/records'

export const logLevels = { debug: 1, info: 2, warn: 3, error: 4, fatal: 5 } as const
export type LogLevelName = keyof typeof logLevels

const isText = (value: unknown) => typeof value === 'string' || value instanceof Error
const textOf = (value: unknown) => (value instanceof Error ? (value.stack ?? value.message) : String(value))

/** What others have sent may be of any length. Of a secret that is cut the beginning is known as one as well. */
const longestText = 5000
const cut = (text: string) => (text.length > longestText ? `${text.slice(0, longestText)}…` : text)

/** A copy that can be written down: errors with their stack, functions left out, circles cut. */
export function plainCopy(value: unknown): unknown {
  const above: unknown[] = []
  const text = JSON.stringify(value, function (this: unknown, _key, member: unknown) {
    if (typeof member === 'bigint') return String(member)
    if (typeof member === 'string') return cut(member)
    if (typeof member !== 'object' || member === null) return member
    // `this` holds the member: whatever was entered below it is finished.
    while (above.length && above.at(-1) !== this) above.pop()
    if (above.includes(member)) return '[Circular]'
    const copy =
      member instanceof Error ? { name: member.name, message: member.message, stack: member.stack } : member
    above.push(copy)
    return copy
  })
  return text === undefined ? null : (JSON.parse(text) as unknown)
}

/** A record stays one. Of loose values texts and errors become the message, the rest its `extra`. */
export function toLogRecord(first: unknown, values: readonly unknown[]): LogRecord {
  try {
    const isRecord = typeof first === 'object' && first !== null && 'message' in first && !isText(first)
    if (isRecord) return plainCopy(first) as LogRecord
    const all = [first, ...values]
    const extra = all.filter(value => !isText(value)).map(plainCopy)
    return {
      message: all.filter(isText).map(textOf).map(cut).join(' '),
      ...(extra.length ? { extra: extra.length === 1 ? extra[0] : extra } : {}),
    }
  } catch (error) {
    return { message: String(error) }
  }
}
