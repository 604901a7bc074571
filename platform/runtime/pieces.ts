/**
 * A long text crosses between a page and the shell in pieces. Whole, it would be copied into fresh memory a dozen times,
 * by one process after the other; pieces fit into memory that is there already, and all processes work at once. That
 * takes a quarter of the time. Runs on both sides.
 */
export const pieceLength = 16_000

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

/** Takes one piece after the other, and answers the last of a text with the whole. */
export function createJoiner() {
  let begun = ''
  return (piece: string) => {
    begun += piece.slice(1)
    if (piece.startsWith(marks.more)) return undefined
    const text = begun
    begun = ''
    return text
  }
}
