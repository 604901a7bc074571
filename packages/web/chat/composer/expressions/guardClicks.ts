/** One sticker for each click: a double one sends no second. */
export function guardClicks(pause = 300) {
  let last = -Infinity
  return (run: () => void) => {
    const now = performance.now()
    if (now - last < pause) return
    last = now
    run()
  }
}
