import type { Directive } from 'vue'
import { noteHeldBack } from './heldBack'
import { expectNewEnter } from './lateKeys'

/** In ms. Nobody sees what a button does now, makes up his mind and presses it in less. */
const reaction = 500

const changes = new WeakMap<HTMLElement, number>()

/** For a button, or a box of them, that changes its meaning in its place: the value names what it is for. */
export const steady: Directive<HTMLElement, unknown> = {
  mounted(element) {
    const onClick = (event: MouseEvent) => {
      // clicks of the keyboard begin with no press
      if (!event.detail || event.timeStamp - (changes.get(element) ?? -Infinity) > reaction) return
      event.preventDefault()
      event.stopImmediatePropagation()
      noteHeldBack(event)
      // it was noticed, and did nothing
      element.animate?.({ opacity: [1, 0.3, 1] }, 300)
    }
    element.addEventListener('click', onClick, { capture: true })
  },
  updated(element, { value, oldValue }) {
    if (value === oldValue) return
    changes.set(element, performance.now())
    if (element.contains(document.activeElement)) expectNewEnter()
  },
}
