import { askShell, bridge } from '#common/shell'

/** The pop-up follows the pointer to the right; the shell decides at the end whether that dismissed it. */
export function useSwipe(onDismissed: () => void) {
  let start: { x: number; y: number } | undefined
  let offset: { offsetX: number; offsetY: number } | undefined
  let hasMoved = false

  function stop() {
    start = undefined
    offset = undefined
  }

  return {
    stop,
    start(event: PointerEvent) {
      if (event.button !== 0) return
      const target = event.currentTarget as HTMLElement
      target.setPointerCapture(event.pointerId)
      start = { x: event.screenX, y: event.screenY }
      offset = undefined
      hasMoved = false
    },
    move(event: PointerEvent) {
      if (!start) return
      const [x, y] = [event.screenX - start.x, event.screenY - start.y]
      if (!x && !y) return
      hasMoved = true
      offset = { offsetX: Math.max(0, x), offsetY: y }
      if (Math.abs(x) > Math.abs(y)) event.preventDefault()
      bridge()?.send('notification.custom.dragMove', offset)
    },
    async end() {
      const last = offset
      stop()
      if (last && (await askShell('notification.custom.dragEnd', last))) onDismissed()
    },
    /** Once after a drag. */
    swallowsClick() {
      const swallows = hasMoved
      hasMoved = false
      return swallows
    },
  }
}
