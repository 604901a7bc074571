/** In ms: longer pauses begin the row anew. */
const pause = 500

/** Developers open what is theirs by ten quick clicks. */
export function onTenClicks(run: () => void): () => void {
  let count = 0
  let last = 0
  return () => {
    const now = performance.now()
    count = now - last < pause ? count + 1 : 1
    last = now
    if (count < 10) return
    count = 0
    run()
  }
}
