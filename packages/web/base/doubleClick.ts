/** The innermost element below the pointer. */
const pointedAt = () => [...document.querySelectorAll(':hover')].at(-1)

function ignoreRest(except?: Element) {
  const over = new AbortController()
  function onMouse(event: MouseEvent) {
    if (event.detail < 2) return event.type === 'mousedown' && over.abort()
    if (event.target === except) return
    event.preventDefault()
    event.stopPropagation()
  }
  for (const name of ['mousedown', 'click', 'dblclick'] as const)
    addEventListener(name, onMouse, { capture: true, signal: over.signal })
}

/** For what opens on a click: the second half of a double click would close it at once, or press what now lies there. */
export const keepFromDoubleClick = (): void => ignoreRest()

/** For what closes on a click: it takes the second half of a double click along, unless that meets the same thing again. */
export const takeDoubleClickAlong = (): void => ignoreRest(pointedAt())
