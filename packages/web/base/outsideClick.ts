import { onBeforeUnmount, onMounted } from 'vue'
import { takeDoubleClickAlong } from './doubleClick'
import { isControlPopup } from './theme/controls'

export interface OutsideClickOptions {
  /** Hears the click before its target does, which may keep it to itself. */
  capture?: boolean
}

/**
 * Closes a panel, for as long as its component lives, by a click outside all elements that carry one of the marker
 * classes. Pop-ups of its fields lie elsewhere on the page and still belong to it; so does what left the page
 * while the click was handled, and a press that began inside, as when text is selected.
 */
export function useOutsideClick(
  marks: string[],
  close: (event: MouseEvent) => void,
  { capture = false }: OutsideClickOptions = {},
) {
  const inside = marks.map(mark => `.${mark}`).join()
  const isInside = (target: Element) => Boolean(target.closest(inside)) || isControlPopup(target)
  let since = 0
  let beganInside = false

  function onPress({ target }: Event) {
    beganInside = target instanceof Element && isInside(target)
  }
  function onClick(event: MouseEvent) {
    // the click that opened the panel is still on its way through the page
    if (event.timeStamp < since) return
    const { target } = event
    if (!(target instanceof Element) || !target.isConnected) return
    // clicks of the keyboard begin with no press
    if (!(event.detail && beganInside) && !isInside(target)) close(event)
  }

  onMounted(() => {
    since = performance.now()
    document.addEventListener('pointerdown', onPress, { capture: true })
    document.addEventListener('click', onClick, { capture })
  })
  onBeforeUnmount(() => {
    takeDoubleClickAlong()
    document.removeEventListener('pointerdown', onPress, { capture: true })
    document.removeEventListener('click', onClick, { capture })
  })
}
