const steps: Partial<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 }

/** Up and down move the focus through the entries of a menu, which is a ring, or through the rows of a list. */
export function walkWithArrows(event: KeyboardEvent): void {
  const step = steps[event.key]
  const box = event.currentTarget
  if (!step || !(box instanceof HTMLElement)) return
  const isList = box.getAttribute('role') === 'listbox'
  const stops = [...box.querySelectorAll<HTMLElement>(isList ? '[role=option]' : 'button:not(:disabled)')]
  const from = stops.findIndex(stop => stop === document.activeElement)
  const to = from < 0 && step < 0 ? stops.length - 1 : from + step
  event.preventDefault()
  event.stopPropagation()
  ;(isList ? stops[to] : stops.at(to % stops.length))?.focus()
}
