/**
 * A long text crosses between a page and the shell in pieces. Whole, it would be copied into fresh memory a dozen times,
 * by one process after the other; pieces fit into memory that is there already, and all processes work at once. That
 * takes a quarter of the time. Runs on both sides.
 */
export const pieceLength = 16_000

/** The shell keeps the pieces until the last has come, and a web page need never send that. */
export const longestOfWebPage = 64_000_000

/** The first character of each piece says whether it is the last. */
const marks = { more: '+', last: '.' }

const isFirstHalf = (code: number) => code >= 0xd800 && code < 0xdc00

/** At least one. They must travel in this order, with no piece of another text between them. */
export function cut(text: string) {
  const pieces: string[] = []
  let start = 0
  while (text.length - start > pieceLength) {
    // Half a character would not survive the way.
    const end = start + pieceLength - Number(isFirstHalf(text.charCodeAt(start + pieceLength - 1)))
    pieces.push(marks.more + text.slice(start, end))
    start = end
  }
  pieces.push(marks.last + text.slice(start))
  return pieces
}

/** Takes one piece after the other, and answers the last of a text with the whole. A text that is too long is lost. */
export function createJoiner(longest = Infinity) {
  let begun: string | undefined = ''
  return (piece: string) => {
    const text = begun?.concat(piece.slice(1))
    const kept = text && text.length > longest ? undefined : text
    const isLast = !piece.startsWith(marks.more)
    begun = isLast ? '' : kept
    return isLast ? kept : undefined
  }
}
