import { type Ref, nextTick, watch } from 'vue'
import type { ListElements } from './listScroll'

const steps: Partial<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 }
const rowsIn = (list: Element) => [...list.querySelectorAll<HTMLElement>('[role=article]')]

/**
 * Tab leads from the composer to the newest message and on to what can be done with it; the arrows lead to the others.
 * `writeOn`: a button has gone with what a click on it began.
 */
export function useRowFocus(
  { body }: Pick<ListElements, 'body'>,
  items: Ref<readonly unknown[]>,
  writeOn: () => void,
) {
  let stop: HTMLElement | undefined
  let isWalking = false
  /** Within a message. A button may go with what it did. */
  let focused: Element | undefined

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
      const isButtonGone = isWalking && focused?.isConnected === false && activeElement === page
      if (isButtonGone && stop?.isConnected) stop.focus()
      else if (!stop?.contains(activeElement)) moveStop(newestRow())
    },
    { flush: 'post' },
  )

  return {
    /** After a click the arrows go to the conversations, as everywhere. */
    onFocusin({ target }: FocusEvent): void {
      focused = target as Element
      isWalking = focused.matches(':focus-visible')
    },

    /** An element that leaves the page is still there when it tells so. */
    onFocusout({ target }: FocusEvent): void {
      void nextTick(() => {
        if (target !== focused) return
        if (focused?.isConnected) focused = undefined
        else if (!isWalking && document.activeElement === document.body) writeOn()
      })
    },

    onKeydown(event: KeyboardEvent): void {
      const step = steps[event.key]
      if (!step || !isWalking) return
      // nor do they lead to another conversation where they scroll
      event.stopPropagation()
      if (!stop?.contains(event.target as Node)) return
      const rows = rowsIn(body.value!)
      const next = rows[rows.indexOf(stop) + step]
      // at its ends the list scrolls, and fetches what follows
      if (!next) return
      event.preventDefault()
      moveStop(next)
      next.focus()
    },
  }
}
