import type { Directive } from 'vue'

/** Takes one click at a time: after each, the pointer has to wait so many ms, 1000 unless the value says it. */
export const preventRepeat: Directive<HTMLElement, number | undefined> = {
  mounted(element, { value = 1000 }) {
    element.addEventListener('click', () => {
      if (element.style.pointerEvents === 'none') return
      element.style.pointerEvents = 'none'
      setTimeout(() => (element.style.pointerEvents = ''), value)
    })
  },
}
