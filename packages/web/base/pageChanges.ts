/** In ms. By itself the browser tells what has come below a resting pointer with its next frame, which may be long after. */
const pause = 100
/** In ms. What a change has set in motion goes on for so long. */
const motion = 1000

/** Calls `look` again and again while the page changes. To look at one that rests costs more than all else it does. */
export function followChanges(look: () => void) {
  let isWatching = false
  let changedAt = -Infinity
  let looking: ReturnType<typeof setInterval> | undefined

  function rest() {
    clearInterval(looking)
    looking = undefined
  }
  function onChange() {
    changedAt = performance.now()
    if (isWatching)
      looking ??= setInterval(() => (performance.now() - changedAt < motion ? look() : rest()), pause)
  }
  const observer = new MutationObserver(onChange)
  // a picture that has come takes more room
  for (const name of ['scroll', 'load']) document.addEventListener(name, onChange, { capture: true })

  return {
    start() {
      if (isWatching) return
      isWatching = true
      observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
    },
    stop() {
      isWatching = false
      observer.disconnect()
      rest()
    },
  }
}
