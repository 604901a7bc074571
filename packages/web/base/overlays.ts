import { computed, nextTick, onBeforeUnmount, type Ref, shallowReactive, watch } from 'vue'
import { keepFromDoubleClick } from './doubleClick'
import { endEscape, hearEscape } from './escape'
import { isField, isInField } from './isInField'
import { rememberPlace } from './userPlace'
import { followWriting } from './writing'

interface Overlay {
  layer: number
  box: Ref<HTMLElement | null>
  escape: () => void
  /** Hears the key, which may ask first. */
  key: { layer: number; escape: () => void }
  /** By the clock of events. */
  since: number
  /** Where the user was. */
  before: ReturnType<typeof rememberPlace>
  writing: ReturnType<typeof followWriting>
  isFilled: () => boolean
}

/** What covers the page now, in the order of opening. */
const open = shallowReactive<Overlay[]>([])

/** Keys are for what lies over the page, not for the page below. */
export const isPageCovered = (): boolean => open.length > 0

const isDialog = ({ box }: Overlay) => box.value?.matches('[aria-modal=true]')

/**
 * Whether a press is for what was opened after `time`. A dialog takes every press while it waits for its answer, a menu
 * those on itself.
 */
export const isForLaterOverlay = (place: Element, time: number): boolean =>
  open.some(overlay => overlay.since > time && (isDialog(overlay) || overlay.box.value?.contains(place)))

/**
 * What a picker of characters or a dictation puts in goes where the page's cursor was last, whatever has the focus: into
 * a text that nobody sees behind the overlay.
 */
function onAnyText(event: InputEvent) {
  const { target } = event
  if (event.inputType === 'insertText' && !isInField()) return event.preventDefault()
  if (target instanceof Element) open.findLast(({ box }) => box.value?.contains(target))?.writing.note(target)
}

function add(overlay: Overlay) {
  if (!open.length) document.addEventListener('beforeinput', onAnyText, { capture: true })
  open.push(overlay)
  hearEscape(overlay.key)
}

function drop(overlay: Overlay) {
  const at = open.indexOf(overlay)
  if (at < 0) return
  open.splice(at, 1)
  endEscape(overlay.key)
  if (!open.length) document.removeEventListener('beforeinput', onAnyText, { capture: true })
}

const holdsWork = ({ writing, isFilled }: Overlay) => writing.isKept() || isFilled()

/**
 * Closes what covers the page, from the front to the back, and says whether it is free. Where something would be lost,
 * `mayLose` decides.
 */
export async function uncoverPage(mayLose: () => Promise<boolean>): Promise<boolean> {
  const covering = [...open].reverse().sort((one, other) => other.layer - one.layer)
  if (covering.some(holdsWork) && !(await mayLose())) return false
  for (const overlay of covering) {
    if (open.includes(overlay)) overlay.escape()
    await nextTick()
  }
  return !covering.some(overlay => open.includes(overlay))
}

/** What can have the focus. */
export const focusable =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), [tabindex]:not([tabindex="-1"]), [contenteditable="true"]'

/** Tab goes round inside the box. */
function keepTabInside(event: KeyboardEvent, box: HTMLElement) {
  if (event.key !== 'Tab') return
  const stops = [...box.querySelectorAll<HTMLElement>(focusable)].filter(
    stop => stop.tabIndex >= 0 && stop.checkVisibility(),
  )
  const [first, last] = [stops[0], stops.at(-1)]
  const from = document.activeElement
  const leaves = event.shiftKey ? from === first || from === box : from === last
  if (first && !leaves) return
  event.preventDefault()
  ;(event.shiftKey ? last : first)?.focus()
}

export interface OverlayOptions {
  layer: number
  /** The element that takes the focus; a child with the attribute "data-autofocus" takes it instead. */
  box: Ref<HTMLElement | null>
  escape: () => void
  /** Asked before the key Escape throws away what the overlay holds. Left out, it goes without a question. */
  mayLose?: () => Promise<boolean>
  /** Left out, the overlay is shown for as long as its component lives. */
  shown?: () => boolean
  /** Holds choices of the user, beside what he has written. */
  isFilled?: () => boolean
}

/**
 * Makes a component an overlay of the page: Escape reaches it while it lies on top, the focus goes into it and,
 * when it closes, back to where it was.
 */
export function useOverlay({
  layer,
  box,
  escape,
  mayLose,
  shown = () => true,
  isFilled = () => false,
}: OverlayOptions) {
  async function onKey() {
    if (!mayLose || !holdsWork(overlay) || (await mayLose())) escape()
  }
  const before = { element: null, goBack() {} }
  const overlay: Overlay = {
    layer,
    box,
    escape,
    key: { layer, escape: () => void onKey() },
    since: 0,
    before,
    writing: followWriting(),
    isFilled,
  }

  function giveFocusBack() {
    const stays = document.activeElement && document.activeElement !== document.body
    if (stays && !box.value?.contains(document.activeElement)) return
    overlay.before.goBack()
  }

  async function enter() {
    overlay.since = performance.now()
    overlay.writing.begin()
    overlay.before = rememberPlace()
    add(overlay)
    keepFromDoubleClick()
    await nextTick()
    if (!box.value) return
    if (!box.value.contains(document.activeElement)) {
      const first = box.value.querySelector<HTMLElement>('[data-autofocus]') ?? box.value
      first.focus({ preventScroll: true })
    }
    // an input method would write the rest of a word where the page's cursor was last
    if (isField(overlay.before.element) && !isInField()) getSelection()?.removeAllRanges()
  }

  function leave() {
    if (!open.includes(overlay)) return
    drop(overlay)
    giveFocusBack()
    // what was opened from here, and stays, leads back to where this overlay was opened
    for (const other of open) if (box.value?.contains(other.before.element)) other.before = overlay.before
  }

  watch(shown, now => (now ? void enter() : leave()), { immediate: true })
  onBeforeUnmount(leave)

  return {
    /** Of two overlays on one layer the later opened lies in front, wherever their elements stand. */
    zIndex: computed(() => {
      const at = open.indexOf(overlay)
      const later = at < 0 ? 0 : open.slice(at + 1).filter(other => other.layer === layer).length
      return layer - later
    }),
    /** For a click on the backdrop, which is an element of its own. What was written or chosen stays. */
    clickBeside: (leave = escape) => holdsWork(overlay) || leave(),
    keepTabInside: (event: KeyboardEvent) => box.value && keepTabInside(event, box.value),
    giveFocusBack,
  }
}
