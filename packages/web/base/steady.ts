import type { Directive } from 'vue'
import { keepFromDoubleClick } from './doubleClick'

/** In ms. Nobody sees what has come, makes up his mind and presses it in less. */
export const reaction = 500

/** The button, or the row, blinks: the press was noticed, and did nothing. */
export function refusePress(event: MouseEvent) {
  event.preventDefault()
  event.stopImmediatePropagation()
  const pressed = (event.target as Element).closest('button, a, [data-row]')
  pressed?.animate?.({ opacity: [1, 0.3, 1] }, 300)
}

/** In steps, as what an edge of its list cuts off moves on. */
const parts = [0, 0.1, 0.2, 0.3, 0.4, 0.5]

/** Tells of each place to which the element comes: where it appears, and where it has moved by half its size. */
function followPlace(element: Element, arrived: (place: DOMRect) => void) {
  let observer: IntersectionObserver | undefined

  function watch(place?: DOMRect) {
    const { top, right, bottom, left } = place ?? { top: 0, right: innerWidth, bottom: innerHeight, left: 0 }
    const margins = [top, innerWidth - right, innerHeight - bottom, left]
    const onChange = (changes: IntersectionObserverEntry[]) => {
      const { intersectionRatio, boundingClientRect } = changes.at(-1)!
      const isThere = intersectionRatio >= 0.5
      if (isThere && place) return
      if (isThere || !place) arrived(boundingClientRect)
      if (isThere || place) watch(isThere ? boundingClientRect : undefined)
    }
    observer?.disconnect()
    observer = new IntersectionObserver(onChange, {
      root: element.ownerDocument,
      rootMargin: margins.map(margin => `${-Math.floor(margin)}px`).join(' '),
      threshold: place ? 0.5 : parts,
    })
    observer.observe(element)
  }
  watch()
  return () => observer?.disconnect()
}

interface Watched {
  arrived: (place: DOMRect) => void
  end: () => void
}
const watched = new WeakMap<Element, Watched>()

/**
 * For buttons that change data, or a box of them: takes no press of the pointer while it has only just come to its place.
 * The hand was meant for what lay there before. The value names what the buttons are for; with another one they are new.
 */
export const steady: Directive<HTMLElement, unknown> = {
  mounted(element) {
    let place: DOMRect | undefined
    let since = 0
    let isMeant = true

    const hasMoved = () => {
      const { top, left, width, height } = element.getBoundingClientRect()
      return !place || Math.abs(top - place.top) > height / 2 || Math.abs(left - place.left) > width / 2
    }
    function onPress({ timeStamp }: Event) {
      if (hasMoved()) arrived(element.getBoundingClientRect())
      isMeant = timeStamp - since > reaction
    }
    const onClick = (event: MouseEvent) => {
      // clicks of the keyboard begin with no press
      if (!isMeant && event.detail) refusePress(event)
    }
    element.addEventListener('pointerdown', onPress, { capture: true })
    element.addEventListener('click', onClick, { capture: true })
    element.dataset.steady = ''
    function arrived(now: DOMRect) {
      place = now
      since = performance.now()
    }
    watched.set(element, { arrived, end: followPlace(element, arrived) })
  },
  updated(element, { value, oldValue }) {
    if (value !== oldValue) watched.get(element)?.arrived(element.getBoundingClientRect())
  },
  beforeUnmount(element) {
    watched.get(element)?.end()
    // the rest of a double click is not for what lies below
    if (element.matches(':hover')) keepFromDoubleClick()
  },
}
