import { noteHeldBack } from './heldBack'
import { isShown } from './whereThingsLay'

/** In ms. Who presses again later has seen what the first press did, and means the next one. */
const doubleClick = 300

/** For what opens on a click: the second half of a double click would close it at once, or press what now lies there. */
export function keepFromDoubleClick(): void {
  const over = new AbortController()
  function onMouse(event: MouseEvent) {
    if (event.detail < 2) return event.type === 'mousedown' && over.abort()
    event.preventDefault()
    event.stopPropagation()
    if (event.type === 'mousedown') noteHeldBack(event)
  }
  for (const name of ['mousedown', 'click', 'dblclick'] as const)
    addEventListener(name, onMouse, { capture: true, signal: over.signal })
}

/** The menu, dialog, panel or row of a long list in which something lies. */
function boxAround(target: Element): Element | undefined {
  const isBox = (element: Element) => /absolute|fixed/.test(getComputedStyle(element).position)
  let element = target.closest('button, a, label')?.parentElement ?? target
  while (!isBox(element)) {
    if (!element.parentElement) return undefined
    element = element.parentElement
  }
  return element
}

/** What takes a press. */
const controls = 'button, a, label, [role=option]'

/**
 * In the whole page, what closes on a click takes the second half of a double click along: that would press what lies
 * below. So does a list that gives its place to another one.
 */
export function followDoubleClicks(): void {
  let box: Element | undefined
  /** What there was to press the last time. */
  let known = new WeakSet<Element>()
  let isNew = false
  /** What the first half has pressed. A row that opens may move up in its list at once. */
  let pressed: Element | null = null
  let pressedAt = -Infinity
  let isSecondHalf = false

  function onPress({ detail, target, timeStamp }: MouseEvent) {
    isSecondHalf = detail > 1 && timeStamp - pressedAt < doubleClick
    pressedAt = timeStamp
    const control = target instanceof Element ? target.closest(controls) : null
    if (!isSecondHalf) pressed = control
    const hasMoved = pressed !== control && pressed?.isConnected
    isNew = Boolean(control && (hasMoved || !known.has(control)))
    known = new WeakSet(document.querySelectorAll(controls))
    if (!isSecondHalf) box = target instanceof Element ? boxAround(target) : undefined
  }
  function onMouse(event: MouseEvent) {
    if (event.type === 'mousedown') onPress(event)
    if (!event.detail || !isSecondHalf || (!isNew && (!box || isShown(box)))) return
    event.preventDefault()
    event.stopPropagation()
    if (event.type === 'mousedown') noteHeldBack(event)
  }
  for (const name of ['mousedown', 'click', 'dblclick'] as const)
    addEventListener(name, onMouse, { capture: true })
}
