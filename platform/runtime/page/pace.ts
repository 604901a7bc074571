/** In characters. A message costs the client time beside its text, too. */
const ofMessage = 4000
const inStep = 400_000
const atOnce = 10 * inStep
const mostWaiting = 50_000_000
const step = 100

/**
 * A web page that talks without a pause would keep the whole client busy. What it says faster than pages of any use do
 * goes on its way a little later, in its order; and never where far too much waits already.
 */
export function createPace() {
  let left = atOnce
  let isFilling = false
  let waiting: { cost: number; go: () => void }[] = []
  let waitingCost = 0

  function fill() {
    left = Math.min(left + inStep, atOnce)
    let gone = 0
    for (; left > 0 && gone < waiting.length; gone++) {
      const { cost, go } = waiting[gone]!
      left -= cost
      waitingCost -= cost
      go()
    }
    waiting = waiting.slice(gone)
    isFilling = left < atOnce
    if (isFilling) setTimeout(fill, step)
  }

  return (length: number, go: () => void) => {
    const cost = length + ofMessage
    if (left > 0 && !waiting.length) {
      left -= cost
      go()
    } else if (waitingCost < mostWaiting) {
      waiting.push({ cost, go })
      waitingCost += cost
    }
    if (!isFilling) setTimeout(fill, step)
    isFilling = true
  }
}
