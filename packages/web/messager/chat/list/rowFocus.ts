import { type Ref, watch } from 'vue'
import type { ListElements } from './listScroll'

const steps: Partial<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 }
const rowsIn = (list: Element) => [...list.querySelectorAll<HTMLElement>('[role=article]')]

/** Tab leads from the composer to the newest message and on to what can be done with it; the arrows lead to the others. */
export function useRowFocus({ body }: Pick<ListElements, 'body'>, items: Ref<readonly unknown[]>) {
  let stop: HTMLElement | undefined
  let isWalking = false

  function moveStop(row?: HTMLElement): void {
    stop?.removeAttribute('tabindex')
    stop = row
    if (stop) stop.tabIndex = 0
  }

  function newestRow(): HTMLElement | undefined {
    for (let item = body.value?.lastElementChild; item; item = item.previousElementSibling) {
      const row = rowsIn(item).at(-1)
      if (row) return row
    }
  }

  watch(
    items,
    () => {
      const { activeElement, body: page } = document
      // The pressed button has gone with what it did; an element that leaves the page tells nobody of its focus.
      if (isWalking && activeElement === page && stop?.isConnected) stop.focus()
      else if (!stop?.contains(activeElement)) moveStop(newestRow())
    },
    { flush: 'post' },
  )

  return {
    /** After a click the arrows go to the conversations, as everywhere. */
    onFocusin({ target }: FocusEvent): void {
      isWalking = (target as Element).matches(':focus-visible')
    },

    onFocusout(): void {
      isWalking = false
    },

    onKeydown(event: KeyboardEvent): void {
      const step = steps[event.key]
      if (!step || !isWalking || !stop?.contains(event.target as Node)) return
      event.preventDefault()
      const rows = rowsIn(body.value!)
      const next = rows[rows.indexOf(stop) + step]
      if (!next) return
      moveStop(next)
      next.focus()
    },
  }
}
