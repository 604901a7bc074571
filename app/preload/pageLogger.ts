import { type CoreMessages } from '#constant/channels/core'
import { type PageLogger } from '#preload/bridge'

type Entry = CoreMessages['korvane.log'][0]
type Values = readonly unknown[]

const levels = { debug: 1, info: 2, warn: 3, error: 4 } as const

const isText = (value: unknown) => typeof value === 'string' || value instanceof Error
const textOf = (value: unknown) => (value instanceof Error ? (value.stack ?? value.message) : String(value))

/** Errors do not survive the way to the shell by themselves; what cannot be written down is left out. */
function plain(value: unknown) {
  const above: unknown[] = []
  return JSON.parse(
    JSON.stringify(value, function (this: unknown, _key, member: unknown) {
      if (typeof member === 'bigint') return String(member)
      if (typeof member !== 'object' || member === null) return member
      // `this` holds the member: whatever was entered below it is finished.
      while (above.length && above.at(-1) !== this) above.pop()
      if (above.includes(member)) return '[Circular]'
      const copy =
        member instanceof Error ? { name: member.name, message: member.message, stack: member.stack } : member
      above.push(copy)
      return copy
    }) ?? 'null',
  ) as unknown
}

/** Texts and errors become the message, the rest its `extra`. */
export function toRecord(first: unknown, values: Values): Entry['record'] {
  try {
    const all = [first, ...values]
    const isRecord = typeof first === 'object' && first !== null && 'message' in first && !isText(first)
    if (isRecord) return plain(first) as Entry['record']
    const extra = all.filter(value => !isText(value)).map(plain)
    return {
      message: all.filter(isText).map(textOf).join(' '),
      ...(extra.length ? { extra: extra.length === 1 ? extra[0] : extra } : {}),
    }
  } catch (error) {
    return { message: String(error) }
  }
}

/** The logs of a page go to the shell, which writes them. */
export function createPageLogger(
  module: Entry['module'],
  send: (channel: 'korvane.log', entry: Entry) => void,
  print?: (...values: unknown[]) => void,
): PageLogger {
  const at =
    (level: keyof typeof levels) =>
    (first: unknown, ...values: unknown[]) => {
      const record = toRecord(first, values)
      print?.(`[${module}]`, level, record.message, record.extra ?? '')
      try {
        send('korvane.log', { module, level: levels[level], record })
      } catch {
        // The shell is gone, and with it the log.
      }
    }
  return { debug: at('debug'), info: at('info'), warn: at('warn'), error: at('error') }
}
