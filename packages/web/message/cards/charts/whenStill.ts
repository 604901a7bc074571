/** Longer than a frame has while the page moves. */
const room = 16
const longestWait = 400

/** Calls back once nothing moves, or after a moment all the same. What it returns cancels the call. */
export function whenStill(run: () => void): () => void {
  const latest = performance.now() + longestWait
  let handle = 0
  function wait() {
    handle = requestIdleCallback(deadline => {
      if (deadline.timeRemaining() > room || performance.now() >= latest) run()
      else wait()
    })
  }
  wait()
  return () => cancelIdleCallback(handle)
}
