import { longestOfWebPage, pieceLength } from '#runtime/messages/pieces'

/** In characters. A message costs the client time beside its text, too. */
const ofMessage = 4000
const inStep = 400_000
const atOnce = 10 * inStep
const mostWaiting = 50_000_000
const step = 100

interface Waiting {
  length: number
  go: () => void
}

/**
 * A web page that talks without a pause would keep the whole client busy. What it says faster than pages of any use do
 * goes on its way a little later, in its order; and never where far too much waits already, which it is told by "false".
 */
export function createPace() {
  /** Large texts have a measure of their own: nobody is deaf to the page after a picture. */
  const left = { small: atOnce, large: atOnce }
  let isFilling = false
  let waiting: Waiting[] = []
  let waitingLength = 0

  const sizeOf = (length: number) => (length > pieceLength ? 'large' : 'small')

  function send({ length, go }: Waiting) {
    left[sizeOf(length)] -= length + ofMessage
    go()
  }

  function fill() {
    for (const size of ['small', 'large'] as const) left[size] = Math.min(left[size] + inStep, atOnce)
    let gone = 0
    for (; gone < waiting.length && left[sizeOf(waiting[gone]!.length)] > 0; gone++) {
      waitingLength -= waiting[gone]!.length + ofMessage
      send(waiting[gone]!)
    }
    waiting = waiting.slice(gone)
    isFilling = Math.min(left.small, left.large) < atOnce
    if (isFilling) setTimeout(fill, step)
  }

  return (length: number, go: () => void): boolean => {
    const message = { length, go }
    // the shell takes none that is longer
    if (length > longestOfWebPage) return false
    if (left[sizeOf(length)] > 0 && !waiting.length) send(message)
    else if (waitingLength >= mostWaiting) return false
    else {
      waiting.push(message)
      waitingLength += length + ofMessage
    }
    if (!isFilling) setTimeout(fill, step)
    isFilling = true
    return true
  }
}
