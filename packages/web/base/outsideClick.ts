import { onBeforeUnmount, onMounted } from 'vue'
import { isForLaterOverlay } from './overlays'
import { isControlPopup } from './theme/controls'

export interface OutsideClickOptions {
  /** Hears the click before its target does, which may keep it to itself. */
  capture?: boolean
}

/**
 * Closes a panel, for as long as its component lives, by a click outside all elements that carry one of the marker
 * classes. What counts is where the press began: text may be selected out of the panel. What was opened from the panel
 * lies elsewhere on the page and still belongs to it: menus, dialogs, pop-ups of its fields.
 */
export function useOutsideClick(
  marks: string[],
  close: (event: MouseEvent) => void,
  { capture = false }: OutsideClickOptions = {},
) {
  const inside = marks.map(mark => `.${mark}`).join()
  let since = 0
  /** A press that is under way when the panel opens is none beside it. */
  let beganInside = true
  let isOutside = false

  /** Menus of the shell lie beside the body. */
  const isInside = (target: EventTarget | null) =>
    !(target instanceof Element && document.body.contains(target)) ||
    Boolean(target.closest(inside)) ||
    isControlPopup(target) ||
    isForLaterOverlay(target, since)

  function onPress({ target }: Event) {
    beganInside = isInside(target)
  }
  /** Before anybody has heard of the click: what it closes is gone afterwards. Clicks of the keyboard begin with no press. */
  function judge({ target, detail, timeStamp }: MouseEvent) {
    isOutside = timeStamp >= since && !(detail ? beganInside : isInside(target))
  }
  /** What left the page while the click was handled says nothing of its place. */
  function onClick(event: MouseEvent) {
    if (isOutside && (event.target as Element).isConnected) close(event)
  }

  onMounted(() => {
    since = performance.now()
    document.addEventListener('pointerdown', onPress, { capture: true })
    document.addEventListener('click', judge, { capture: true })
    document.addEventListener('click', onClick, { capture })
  })
  onBeforeUnmount(() => {
    document.removeEventListener('pointerdown', onPress, { capture: true })
    document.removeEventListener('click', judge, { capture: true })
    document.removeEventListener('click', onClick, { capture })
  })
}
