/** So much of a text is drawn at once: thousands of expressions, which are pictures, keep the page busy for seconds. */
export const longestPart = 20_000

/** The beginning of a text, which ends between two words where it can. */
export function beginningOf(text: string, length = longestPart): string {
  if (text.length <= length) return text
  const beginning = text.slice(0, length)
  const end = Math.max(...['\n', ' ', '。', ']'].map(sign => beginning.lastIndexOf(sign))) + 1
  return end > length - 200 ? beginning.slice(0, end) : beginning.replace(/[\uD800-\uDBFF]$/, '')
}

/** A text in parts that are each drawn by themselves. */
export function partsOf(text: string): string[] {
  const parts: string[] = []
  for (let rest = text; rest; rest = rest.slice(parts.at(-1)!.length)) parts.push(beginningOf(rest))
  return parts
}
