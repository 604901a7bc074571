type Part = (date: Date, length: number, locale: string) => string

const DAY = 86_400_000

const digits = (value: number, length: number) => String(value).padStart(length, '0')
const numeric =
  (read: (date: Date) => number): Part =>
  (date, length) =>
    digits(read(date), length)

const dayOfYear = (date: Date) =>
  Math.round(
    (Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) - Date.UTC(date.getFullYear(), 0, 0)) /
      DAY,
  )
/** Weeks begin on Sunday; the first one may be short. */
const weekOf = (date: Date, day: number) => {
  const firstWeekDay = (((date.getDay() - (day - 1)) % 7) + 7) % 7
  return Math.floor((day - 1 + firstWeekDay) / 7) + 1
}

const parts: Record<string, Part> = {
  G: () => 'AD',
  y: (date, length) =>
    length === 2 ? digits(date.getFullYear() % 100, 2) : digits(date.getFullYear(), length),
  M: (date, length, locale) =>
    length > 2
      ? date.toLocaleDateString(locale, { month: length > 3 ? 'long' : 'short' })
      : digits(date.getMonth() + 1, length),
  d: numeric(date => date.getDate()),
  H: numeric(date => date.getHours()),
  k: numeric(date => date.getHours() || 24),
  K: numeric(date => date.getHours() % 12),
  h: numeric(date => date.getHours() % 12 || 12),
  m: numeric(date => date.getMinutes()),
  s: numeric(date => date.getSeconds()),
  S: numeric(date => date.getMilliseconds()),
  D: numeric(dayOfYear),
  F: numeric(date => Math.ceil(date.getDate() / 7)),
  w: numeric(date => weekOf(date, dayOfYear(date))),
  W: numeric(date => weekOf(date, date.getDate())),
  E: (date, length, locale) => date.toLocaleDateString(locale, { weekday: length > 3 ? 'long' : 'short' }),
  a: (date, _, locale) =>
    new Intl.DateTimeFormat(locale, { hour: 'numeric', hour12: true })
      .formatToParts(date)
      .find(({ type }) => type === 'dayPeriod')?.value ?? '',
  z: date => {
    const minutes = -date.getTimezoneOffset()
    const [hours, rest] = [Math.floor(Math.abs(minutes) / 60), Math.abs(minutes) % 60]
    return `GMT${minutes < 0 ? '-' : '+'}${digits(hours, 2)}:${digits(rest, 2)}`
  },
}

/**
 * The date as a pattern like "yyyy-MM-dd HH:mm" says it, with names in a language like "zh_CN". What stands in single
 * quotes stays as it is.
 */
export function formatPattern(date: Date, pattern: string, language: string): string {
  const [locale = 'zh-CN'] = Intl.DateTimeFormat.supportedLocalesOf(language.replaceAll('_', '-'))
  return pattern.replace(/''|'([^']*)'|([A-Za-z])\2*/g, (found: string, quoted?: string, letter?: string) => {
    if (quoted !== undefined) return quoted
    return letter ? (parts[letter]?.(date, found.length, locale) ?? found) : "'"
  })
}
