import { onScopeDispose } from 'vue'

/** A hand that only clicks moves less, in pixels; two clicks that belong together come within so many milliseconds. */
const tremor = 4
const doubleClick = 500

/** Tells quick strokes from one place apart from the double click for which the browser takes them. */
export function watchStrokes() {
  let [x, y, lastStroke] = [0, 0, -Infinity]
  const following = new AbortController()
  const options = { capture: true, signal: following.signal }
  const press = (event: PointerEvent) => void ([x, y] = [event.clientX, event.clientY])
  const move = ({ buttons, clientX, clientY, timeStamp }: PointerEvent) => {
    if (buttons && Math.hypot(clientX - x, clientY - y) > tremor) lastStroke = timeStamp
  }
  addEventListener('pointerdown', press, options)
  addEventListener('pointermove', move, options)
  onScopeDispose(() => following.abort())
  return { justDrew: ({ timeStamp }: Event) => timeStamp - lastStroke < 2 * doubleClick }
}
