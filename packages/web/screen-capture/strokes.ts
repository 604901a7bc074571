import { onScopeDispose } from 'vue'

/** A hand that only clicks moves less, in pixels. */
const tremor = 4

/** Tells quick strokes from one place apart from the double click for which the browser takes them. */
export function watchStrokes() {
  let start = { clientX: 0, clientY: 0 }
  /** Whether the last two presses drew something, the newest first. */
  let drew: [boolean, boolean] = [false, false]
  const following = new AbortController()
  const options = { capture: true, signal: following.signal }
  const press = (event: PointerEvent) => {
    start = event
    drew = [false, drew[0]]
  }
  const move = ({ buttons, clientX, clientY }: PointerEvent) => {
    if (buttons && Math.hypot(clientX - start.clientX, clientY - start.clientY) > tremor) drew[0] = true
  }
  addEventListener('pointerdown', press, options)
  addEventListener('pointermove', move, options)
  onScopeDispose(() => following.abort())
  return { justDrew: () => drew.includes(true) }
}
