/** What was put into the text as a whole, and is deleted as a whole. */
const emoji = String.raw`\[\+?-?[a-z\d\u4e00-\u9fa5]*！?-?\s?[a-z\d\u4e00-\u9fa5]+\]`
const lastEmoji = new RegExp(`${emoji}$`, 'i')
const firstEmoji = new RegExp(`^${emoji}`, 'i')
const longestEmoji = 40
const mention = /@[^\s@]+[^\S\n]$/

/** How long the emoji code is that ends the text; 0 without one. */
export const emojiBefore = (text: string) => lastEmoji.exec(text.slice(-longestEmoji))?.[0].length ?? 0

/** How long the mention is that ends the text, with its blank; 0 without one. Known names may hold blanks. */
export function mentionBefore(text: string, names: readonly string[] = []) {
  const known = names.filter(name => text.endsWith(`@${name} `)).map(name => name.length + 2)
  return Math.max(0, ...known) || (mention.exec(text)?.[0].length ?? 0)
}

/** How long the emoji code or the mention of a picked name is that begins the text; 0 without one. */
export function tokenAfter(text: string, names: readonly string[]) {
  const code = firstEmoji.exec(text.slice(0, longestEmoji))?.[0]
  return (code ?? names.map(name => `@${name} `).find(name => text.startsWith(name)) ?? '').length
}

/** Looks like a list that others are to add themselves to: it says so, or has a numbered line below another one. */
export const looksLikeRelay = (text: string) => /接龙|.\n+\d+[.、，。,]/.test(text)

/** What was typed after the "@" that stands before the cursor; nothing when there is none. */
export const keywordBefore = (text: string) => /@([^\s@]*)$/.exec(text)?.[1]
