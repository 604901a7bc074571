/** In a shorter text none of it takes long. */
const short = 200
/** A page draws so much of a text that has no end. */
const longest = 20_000

/** What hangs on the letter before it, or is not seen. Nobody writes twenty in a row. */
const hanging = /([\p{M}\p{EMod}\p{Cf}]{20})[\p{M}\p{EMod}\p{Cf}]+/gu
/**
 * A letter that takes its form from its neighbours, with what hangs on it. There is no place to break a line between
 * two of them; in Tibetan each syllable ends with one.
 */
const joined = String.raw`(?:(?![\p{M}\p{Cf}\u0F0B])[\u0590-\u1CFF\uA800-\uABFF\uFB1D-\uFDFF\uFE70-\uFEFC][\p{M}\p{Cf}]*)`
const words = new RegExp(`${joined}+`, 'gu')
const partsOfWord = new RegExp(`${joined}{1,${short}}`, 'gu')
const withBreaks = (word: string) => (word.length < short ? word : word.match(partsOfWord)!.join('\u200B'))

/**
 * The browser lays out some texts anew for each of their letters: ten thousand accents on one letter, or a word of as
 * many Arabic ones, take minutes. This one looks the same and takes no time.
 */
export const withoutKnots = (text: string): string =>
  text.length < short ? text : text.replace(hanging, '$1').replace(words, withBreaks)

/** A name or title of others as a page can draw it. */
export const bearableText = (text: string): string =>
  withoutKnots(text.length > longest ? `${text.slice(0, longest).replace(/[\uD800-\uDBFF]$/, '')}…` : text)
