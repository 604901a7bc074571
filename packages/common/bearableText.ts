/** In a shorter text none of it takes long. */
const short = 200
/** A page draws so much of a text that has no end. */
const longest = 20_000

/** What hangs on the letter before it, or is not seen. Nobody writes twenty in a row. */
const hanging = /([\p{M}\p{EMod}\p{Cf}]{20})[\p{M}\p{EMod}\p{Cf}]+/gu
/** Letters that take their form from their neighbours, without a place to break a line. */
const joined = /[\u0590-\u1CFF\uA800-\uABFF\uFB1D-\uFDFF\uFE70-\uFEFC]{200}/g

/**
 * The browser lays out some texts anew for each of their letters: ten thousand accents on one letter, or a word of as
 * many Arabic ones, take minutes. This one looks the same and takes no time.
 */
export const withoutKnots = (text: string): string =>
  text.length < short ? text : text.replace(hanging, '$1').replace(joined, '$&\u200B')

/** A name or title of others as a page can draw it. */
export const bearableText = (text: string): string =>
  withoutKnots(text.length > longest ? `${text.slice(0, longest).replace(/[\uD800-\uDBFF]$/, '')}…` : text)
