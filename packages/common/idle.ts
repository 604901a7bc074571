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
