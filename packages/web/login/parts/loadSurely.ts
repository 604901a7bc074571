import { onScopeDispose } from 'vue'
import { growingPause } from '#common/growingPause'
import { lastingRefusal } from '#http/serviceError'

/**
 * Calls `load` until it has brought something, or the service keeps refusing it, with growing pauses: the page may come up
 * before its service does. What it answers in place of `true` says why there is nothing.
 */
export function loadSurely(load: () => Promise<unknown>) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false

  const pause = growingPause(1000, 30_000)
  const isRefused = lastingRefusal()

  async function attempt() {
    const outcome = await load()
    if (outcome === true || isOver || isRefused(outcome)) return
    timer = setTimeout(() => void attempt(), pause.next())
  }
  void attempt()
  onScopeDispose(() => {
    isOver = true
    clearTimeout(timer)
  })
}
