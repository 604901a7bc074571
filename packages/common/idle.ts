/** Calls back when there is nothing else to do; `hasTime` says for how long. What it returns cancels the call. */
export type Idle = (run: (hasTime: () => boolean) => void) => () => void

/** A busy page or a hidden window may never be idle: then there is time for one thing. */
const LIMIT = 1000

/** The page's own idle time. */
export const whenIdle: Idle = run => {
  const handle = requestIdleCallback(
    deadline => {
      let isFirst = true
      run(() => {
        const hasTime = isFirst || deadline.timeRemaining() > 0
        isFirst = false
        return hasTime
      })
    },
    { timeout: LIMIT },
  )
  return () => cancelIdleCallback(handle)
}

/** The start, and what it brings after the first picture, keeps the page busy for about this long. */
const START = 5000

/** For what the user may want next: it is ready before he asks, and holds up no start. What it returns cancels the call. */
export function whenStarted(run: () => void): () => void {
  let cancel = () => {}
  const timer = setTimeout(() => (cancel = whenIdle(run)), START)
  return () => {
    clearTimeout(timer)
    cancel()
  }
}
