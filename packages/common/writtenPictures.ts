/** Pictures that a Markdown text brings along: `![name](data:…)`. */
const pictures = /(?<=\]\()data:image\/[\w.+-]+;base64,[\w+/=]{200,}/g
/** Stands for one, and for nothing else. */
const picture = '\uFFFF'

export const withoutPictures = (text: string): string => text.replace(pictures, '')

/** Shortens a text in which each picture counts as a letter: half of one is none. */
export function shortenWords(text: string, shorten: (words: string) => string): string {
  const addresses = text.match(pictures)
  if (!addresses) return shorten(text)
  return shorten(text.replace(pictures, picture)).replaceAll(picture, () => addresses.shift() ?? '')
}
