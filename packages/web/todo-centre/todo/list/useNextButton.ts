import { nextTick, ref, watch } from 'vue'
import { isPageCovered } from '#web/base'

/**
 * Whoever decides by keyboard goes on by keyboard: when the decided row has left, the same button of the row in its place
 * has the focus.
 */
export function useNextButton(rows: () => readonly { id: string }[], box: () => HTMLElement | null) {
  let pressed: { id: string; name: string | null } | undefined
  /** The row that has come to the place of the decided one. */
  const next = ref<string>()

  function notePress({ target, detail }: MouseEvent) {
    const button = (target as HTMLElement).closest('.actions button')
    const id = button?.closest<HTMLElement>('[data-row]')?.dataset.row
    // a press by mouse counts its clicks
    pressed = !detail && button && id ? { id, name: button.textContent } : undefined
  }

  watch(rows, (now, before) => {
    if (!pressed || now.some(({ id }) => id === pressed!.id)) return
    const at = before.findIndex(({ id }) => id === pressed!.id)
    // it has left some time ago
    if (at < 0) return
    next.value = (now[at] ?? now.at(-1))?.id
  })

  // what covers the page while the decision is carried out gives the focus back first
  watch(
    () => next.value !== undefined && !isPageCovered(),
    async isFree => {
      if (!isFree) return
      await nextTick()
      const shown = [...(box()?.querySelectorAll<HTMLElement>('[data-row]') ?? [])]
      const row = shown.find(({ dataset }) => dataset.row === next.value)
      const buttons = [...(row?.querySelectorAll<HTMLElement>('.actions button') ?? [])]
      const same = buttons.find(({ textContent }) => textContent === pressed?.name)
      const button = same ?? buttons[0] ?? row?.querySelector<HTMLElement>('button')
      pressed = next.value = undefined
      // whoever has moved on stays there
      if (document.activeElement === document.body) button?.focus()
    },
  )

  return notePress
}
