import { onScopeDispose } from 'vue'
import { growingPause } from '#common/growingPause'

/** Calls `load` until it has brought something, with growing pauses: the page may come up before its service does. */
export function loadSurely(load: () => Promise<boolean>) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false

  const pause = growingPause(1000, 30_000)

  async function attempt() {
    if ((await load()) || isOver) return
    timer = setTimeout(() => void attempt(), pause.next())
  }
  void attempt()
  onScopeDispose(() => {
    isOver = true
    clearTimeout(timer)
  })
}
