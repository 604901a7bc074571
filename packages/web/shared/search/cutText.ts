type Pieces = [before: string, found: string, after: string]

/** The text in three pieces, the second of which is the keyword. */
export function cutAt(text: string, keyword: string): Pieces {
  const at = keyword ? text.indexOf(keyword) : -1
  return at < 0 ? [text, '', ''] : [text.slice(0, at), keyword, text.slice(at + keyword.length)]
}

/** The same, without what is far before the keyword. */
export function excerptOf(text: string, keyword: string): Pieces {
  const [before, found, after] = cutAt(text, keyword)
  return [found && before.length > 20 ? `...${before.slice(-5)}` : before, found, after]
}
