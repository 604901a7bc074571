import { systemClock } from '#common/clock'

const key = 'OPENING_CONVERSATION'
/** Milliseconds. What a page has shown for so long does not end it any more. */
const trial = 20_000

let cancel = () => {}

function settle() {
  cancel()
  sessionStorage.removeItem(key)
}

/** Notes that a conversation has just been opened. A page that ends without a word during that time leaves the note. */
export function noteOpening(): void {
  settle()
  sessionStorage.setItem(key, '1')
  cancel = systemClock.after(trial, settle)
  addEventListener('pagehide', settle, { once: true })
}

/** Whether the page before this one has ended by the conversation that it had opened. */
export function hasEndedByOpening(): boolean {
  const isNoted = sessionStorage.getItem(key) !== null
  settle()
  return isNoted
}
