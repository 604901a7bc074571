const entities: Record<string, string> = {
  lt: '<',
  gt: '>',
  nbsp: ' ',
  amp: '&',
  quot: '"',
  '#60': '<',
  '#62': '>',
  '#38': '&',
  '#34': '"',
  '#39': "'",
}

/**
 * Turns the entities of a text back into signs; other values come back as they are. The result is never shown as
 * markup unless `xssFilter` has seen it.
 */
export function decodeEntities<Value>(text: Value): Value | string {
  if (typeof text !== 'string') return text
  return text.replace(
    /&(lt|gt|nbsp|amp|quot|#60|#62|#38|#34|#39);?/gi,
    (_, name: string) => entities[name.toLowerCase()] ?? '',
  )
}

/** Makes a text safe to stand in markup; other values come back as they are. */
export function htmlEscape<Value>(text: Value): Value | string {
  if (typeof text !== 'string') return text
  return text.replace(/[<>&"']/g, sign => `&#${sign.charCodeAt(0)};`)
}
export { htmlEscape as htmlEncode }

const isColour = (text: string) => /^(#[\da-f]{3,8}|[a-z]+|(rgb|hsl)a?\([\d\s.,%/-]+\))$/i.test(text.trim())

/** Colours the first place of each text that lies outside the tags. */
export function highlightText(markup: string, highlights: { text?: string; color?: string }[]): string {
  return highlights.reduce((result, { text, color }) => {
    if (!text || !color || !isColour(color)) return result
    const parts = result.split(/(<[^<>]*>)/)
    const index = parts.findIndex((part, at) => at % 2 === 0 && part.includes(text))
    const mark = `<i class="highlight-text" style="color: ${color.trim()}">${text}</i>`
    return parts.map((part, at) => (at === index ? part.replace(text, () => mark) : part)).join('')
  }, markup)
}

/** For a pattern that takes the text as it stands. */
export const escapePattern = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')

/** The text in pieces: every second one is the keyword, in capitals or not. */
export const splitAtKeyword = (text: string, keyword: string): string[] =>
  keyword ? text.split(new RegExp(`(${escapePattern(keyword)})`, 'gi')) : [text]

/** One to three runs of digits with short separators between them. */
export const isPhoneNumber = (text: string) =>
  /^[/.\-\s]?[-\s]{0,3}\d+(?:(?=\D)[/.\-\s]?[-\s]{0,3}\d+){0,2}$/.test(text) &&
  text.replace(/\D/g, '').length >= 3

export const isEmail = (text: string) => /^[a-z\d][\w.-]{0,23}@(?:[a-z\d-]+\.)+[a-z]+$/i.test(text)

const phoneGroups: Record<number, RegExp> = {
  9: /^(...)(...)(...)$/,
  10: /^(...)(...)(....)$/,
  11: /^(...)(....)(....)$/,
  12: /^(....)(....)(....)$/,
}

const digitsOf = (text: string | number | null | undefined) => String(text ?? '').replace(/\D/g, '')

/** Numbers of unusual length stay in one piece. */
export function groupPhoneDigits(text: string | number | null | undefined): string {
  const digits = digitsOf(text)
  const groups = phoneGroups[digits.length]
  return groups ? digits.replace(groups, '$1 $2 $3') : digits
}

/** Numbers of unusual length fall into groups of three. */
export function formatPhoneNumber(text: string | number | null | undefined): string {
  const digits = digitsOf(text)
  return phoneGroups[digits.length] ? groupPhoneDigits(digits) : (digits.match(/.{1,3}/g) ?? []).join(' ')
}

/** In lower case and without the point. */
export const getFileExtension = (name = '') =>
  name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toLowerCase() : ''

export const matchesExtension = (extension: string | undefined, list: readonly string[] = []) =>
  Boolean(extension) && list.includes(String(extension).toLowerCase())

/** Stays as it is when it is no valid code. */
function decode(text: string) {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** For addresses that were encoded more than once on their way, which none is ten times. */
export function decodeUriFully(text: string, most = 10): string {
  const decoded = decode(text)
  return decoded === text || !most ? text : decodeUriFully(decoded, most - 1)
}

/** The query values of an address, those inside its fragment too. Of a repeated name the last one holds. */
export function parseUrlQuery(address: string): Record<string, string> {
  const values = Object.create(null) as Record<string, string>
  for (const part of address.split('#')) {
    const query = part.includes('?') ? part.slice(part.indexOf('?') + 1) : ''
    for (const pair of query.split('&').filter(Boolean)) {
      const [name = '', ...value] = pair.split('=')
      values[decode(name)] = decode(value.join('='))
    }
  }
  return values
}

/** Orders records by a field, the largest number first. */
export const compareDescBy =
  <Key extends string>(key: Key) =>
  (left: Partial<Record<Key, unknown>>, right: Partial<Record<Key, unknown>>) =>
    Number(right[key] ?? 0) - Number(left[key] ?? 0)

/** A number for a mark that has little room: what is above `most` reads "99+". */
export const shortCount = (count: number, most = 99): string => (count > most ? `${most}+` : String(count))

/** Texts that make one line: a blank parts them where they would run into each other, as Chinese never does. */
export const joinWords = (...texts: string[]): string =>
  texts.reduce((line, text) => line + (/\w$/.test(line) && /^\w/.test(text) ? ' ' : '') + text)
