import { onScopeDispose } from 'vue'

const longestPause = 30_000

/** Calls `load` until it has brought something, with growing pauses: the page may come up before its service does. */
export function loadSurely(load: () => Promise<boolean>) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false

  async function attempt(pause: number) {
    if ((await load()) || isOver) return
    timer = setTimeout(() => void attempt(Math.min(pause * 2, longestPause)), pause)
  }
  void attempt(1000)
  onScopeDispose(() => {
    isOver = true
    clearTimeout(timer)
  })
}
