import type { Port } from '#runtime/page/port'

/** Milliseconds for which the browser counts a click as the reason for what a page does. */
const lasts = 5000

/**
 * Tells of which click or key of the user a page's wish may come: when that was, or 0 without one. Whoever grants a
 * wish for each click compares the times.
 */
export function followClicks(port: Port) {
  let last = 0
  const note = ({ isTrusted }: Event) => void (isTrusted && (last = Date.now()))
  for (const name of ['mousedown', 'pointerup', 'touchend', 'keydown']) addEventListener(name, note, true)
  // Of a click in a frame of another site no event comes here.
  const recent = () => (Date.now() - last > lasts ? Date.now() : last)
  port.offer({
    // For windows that the browser has let a link open: for it the click is used up by then.
    lastClick: recent,
    // It does not say who has clicked on a link with the middle button, or while holding a key.
    ownClick: () => (Date.now() - last > lasts ? 0 : last),
  })
  return () => (navigator.userActivation.isActive ? (last = recent()) : 0)
}
