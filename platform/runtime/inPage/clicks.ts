import { clickLasts } from '#runtime/messages/messageForm'
import type { Port } from '#runtime/inPage/port'
import { whenWrittenAnew } from '#runtime/inPage/writtenAnew'

/** By this name the shell finds it in frames, too, which have no line to it. */
const world = globalThis as { lastPress?: number }

/** In every frame: of a click in one of another site no event comes to the page around it. */
export function noteClicks() {
  const note = ({ isTrusted, key }: Partial<KeyboardEvent>) => {
    // for the browser, too, Escape wishes for nothing: it closes one dialog of the page after the other
    if (!isTrusted || key === 'Escape') return
    world.lastPress = Date.now()
    try {
      // the page opens the windows of its frames
      ;(window.top as typeof world).lastPress = world.lastPress
    } catch {
      // a frame of another site
    }
  }
  const hear = () => {
    for (const name of ['mousedown', 'pointerup', 'touchend', 'keydown']) addEventListener(name, note, true)
  }
  hear()
  whenWrittenAnew(hear)
}

/** The next document of the page knows nothing of a click that has led to it. */
export function keepLastClick(port: Port) {
  navigation.addEventListener('navigate', ({ destination }) => {
    if (!destination.sameDocument) port.send('runtime:pressed', world.lastPress ?? 0)
  })
}

/**
 * Tells of which click or key of the user a page's wish may come: when that was, or 0 without one. Whoever grants a
 * wish for each click compares the times.
 */
export function followClicks() {
  const recent = () => {
    const { lastPress = 0 } = world
    return Date.now() - lastPress > clickLasts ? Date.now() : lastPress
  }
  return () => (navigator.userActivation.isActive ? (world.lastPress = recent()) : 0)
}
