/** Three groups of digits, with blanks or dashes between them or none. A date and a time never look like that. */
const code = /(?<![\d:/.+-])\d{3,4}([ -]?)\d{3,4}\1\d{3,4}(?![\d:/]|-\d)/

/** What stands behind its name comes before any other number. */
const named = /(?:会议号|会议\s?ID|meeting (?:id|code|number))\D{0,6}/i

/** The number of a meeting in the text of an invitation. */
export function codeIn(text: string): string | undefined {
  const name = named.exec(text)
  const behind = name && text.slice(name.index + name[0].length)
  return (behind && code.exec(behind)?.[0]) || code.exec(text)?.[0]
}
