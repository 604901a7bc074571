import { onScopeDispose } from 'vue'
import { growingPause } from '#common/growingPause'
import { lastingRefusal } from '#http/serviceError'

/**
 * Calls `load` until it has brought something, or the service keeps refusing it, with growing pauses: the page may come up
 * before its service does. What it answers in place of `true` says why there is nothing. After refusals it goes on once
 * somebody is at the page: the service may be well again since.
 */
export function loadSurely(load: () => Promise<unknown>) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let hasGivenUp = false
  const over = new AbortController()

  const pause = growingPause(1000, 30_000)
  const isRefused = lastingRefusal()

  async function attempt() {
    const outcome = await load()
    if (outcome === true || over.signal.aborted) return
    hasGivenUp = isRefused(outcome)
    if (!hasGivenUp) timer = setTimeout(() => void attempt(), pause.next())
  }
  void attempt()

  function goOn() {
    if (!hasGivenUp) return
    hasGivenUp = false
    void attempt()
  }
  for (const name of ['keydown', 'pointerdown']) {
    addEventListener(name, goOn, { capture: true, signal: over.signal })
  }
  onScopeDispose(() => {
    over.abort()
    clearTimeout(timer)
  })
}
