import { noteHeldBack } from './heldBack'
import { isField, isInField } from './isInField'

/** The field that a press has taken the focus from, and what has it since. */
let left: { field: HTMLElement; since: EventTarget } | undefined
/** The browser moves the focus between a press and the next task. */
let isPressing = false

/** Who writes a message goes on writing it, whatever he presses beside it. Other texts end when they are left. */
const keepsCursor = (target: Element) =>
  document.activeElement?.matches('[contenteditable=true][role=textbox]') &&
  target.closest('button, a') &&
  !target.closest('[draggable=true]')

function onPress(event: MouseEvent) {
  isPressing = true
  setTimeout(() => (isPressing = false))
  if (event.target instanceof Element && keepsCursor(event.target)) event.preventDefault()
}

function onFocusout({ target, relatedTarget }: FocusEvent) {
  if (!isPressing || !(target instanceof Element)) return
  const since = relatedTarget ?? document.body
  // fields with a list of their own open it with the focus
  if (isField(target) && !target.matches('[role=combobox], [readonly]')) left = { field: target, since }
  else if (target === left?.since) left.since = since
}

/** To the browser, what was pressed by mouse is reached by keyboard as soon as a key is pressed. */
let pressed: EventTarget | null = null
const onFocusin = ({ target }: FocusEvent) => void (pressed = isPressing ? target : null)

const isByKey = (element: Element | null) =>
  Boolean(element?.matches(':focus-visible')) && element !== pressed && !isField(element)

/** Whether the user has come to a button by keyboard, and expects the focus to go on from there. */
export const isAtButton = (): boolean => isByKey(document.activeElement)

/** What has the focus; after a press on something else, the field that the user was writing in. */
function placeOfUser(): Element | null {
  const { activeElement } = document
  const isThere = left && activeElement === left.since && left.field.checkVisibility()
  return isThere && !isByKey(activeElement) ? left!.field : activeElement
}

/** Whether a key writes something. To a button that was reached by keyboard a blank is a press. */
export function isTyping({ key, ctrlKey, metaKey, altKey, defaultPrevented }: KeyboardEvent): boolean {
  const isCommand = ctrlKey !== altKey || metaKey
  return key.length === 1 && !isCommand && !defaultPrevented && !(key === ' ' && isAtButton())
}

/** Typing goes where one writes, also after a press on something else. */
function onKey(event: KeyboardEvent) {
  if (isInField() || !isTyping(event)) return
  const place = placeOfUser()
  if (!isField(place)) return
  place.focus()
  noteHeldBack(event, place)
}

export function followUser() {
  document.addEventListener('mousedown', onPress, { capture: true })
  document.addEventListener('focusout', onFocusout)
  document.addEventListener('focusin', onFocusin)
  document.addEventListener('keydown', onKey)
}

function ancestorsOf(element: Element | null): Element[] {
  const parent = element?.parentElement
  return parent ? [parent, ...ancestorsOf(parent)] : []
}

/** Tab goes on from there; no other key means it. */
function goOnFrom(place: HTMLElement) {
  const before = place.getAttribute('tabindex')
  place.tabIndex = -1
  place.focus({ preventScroll: true })
  place.blur()
  if (before === null) place.removeAttribute('tabindex')
  else place.setAttribute('tabindex', before)
}

/**
 * Remembers where the user is, and leads him back there: into his field, or to the button that he reached by keyboard.
 * What he has pressed with the mouse gets no focus, or the next blank would press it again.
 */
export function rememberPlace() {
  const element = placeOfUser()
  const around = ancestorsOf(element)
  const isOwn = isField(element) || isByKey(element)
  return {
    element,
    goBack() {
      const place = [element, ...around].find(one => one?.isConnected)
      if (!(place instanceof HTMLElement) || place === document.body) return
      // what was done meanwhile may have taken him away from there
      const holder = place === element ? isOwn && place : place.hasAttribute('tabindex') && place
      const box = holder || place.closest<HTMLElement>('[aria-modal=true]')
      if (box) box.focus({ preventScroll: true })
      else goOnFrom(place)
    },
  }
}
