import type { Clock } from './clock'

/** Calls back at a moment at which a long piece of work keeps no key waiting. */
export type Lull = (run: () => void) => void

/** Whoever has pressed no key for so many ms is not typing. */
const TYPING = 250

interface Outside {
  keys: Pick<EventTarget, 'addEventListener'>
  clock: Clock
  /** Resolves once the next frame is on its way to the screen. */
  nextFrame: () => Promise<unknown>
}

/** While the user types, that is just after a key has been drawn: the next one is furthest away then. */
export function betweenKeys({ keys, clock, nextFrame }: Outside): Lull {
  const waiting: (() => void)[] = []
  let stopWaiting: (() => void) | undefined

  function release(): void {
    for (const run of waiting.splice(0)) run()
  }

  function onKey(): void {
    stopWaiting?.()
    stopWaiting = clock.after(TYPING, () => {
      stopWaiting = undefined
      release()
    })
    if (waiting.length) void nextFrame().then(release)
  }
  keys.addEventListener('keydown', onKey, { capture: true })

  return run => (stopWaiting ? void waiting.push(run) : run())
}
