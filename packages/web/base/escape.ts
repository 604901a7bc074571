import { onBeforeUnmount, watch } from 'vue'
import { $eventbus } from '#common/eventbus'
import { layers } from './layers'
import { isControlPopupOpen } from './theme/controls'

interface Opened {
  layer: number
  escape: () => void
}

/** What Escape closes, in the order of opening. */
const opened: Opened[] = []

const topmost = () =>
  opened.reduce<Opened | undefined>((top, one) => (top && top.layer > one.layer ? top : one), undefined)

/** Whether an Escape is for something that is open on the page. Drop-downs of the controls close themselves. */
export const isEscapeTaken = (): boolean => opened.length > 0 || isControlPopupOpen()

/** Escape is for what lies on top, and for nothing below it. */
export function escapeTopmost() {
  const top = topmost()
  // a drop-down in front of a dialog closes itself
  if (!top || (top.layer < layers.controls && isControlPopupOpen())) return
  top.escape()
}

const escapeKey = 27
const onPageKey = (keyCode: number) => void (keyCode === escapeKey && escapeTopmost())

/** A select keeps every Escape to itself, also when it has nothing to close. */
function onAnyKey({ key, target, isComposing }: KeyboardEvent) {
  if (key !== 'Escape' || isComposing) return
  if (target instanceof Element && target.closest('.el-select')) escapeTopmost()
}

let endPageKeys = () => {}

/** A page's head is a handle of the window, but not while something may hang over it. */
const releaseHandles = () => void document.body.toggleAttribute('data-open', opened.length > 0)

export function hearEscape(one: Opened) {
  if (!opened.length) {
    endPageKeys = $eventbus.hear({ dialogOnKeyDown: onPageKey })
    document.addEventListener('keydown', onAnyKey, { capture: true })
  }
  opened.push(one)
  releaseHandles()
}

export function endEscape(one: Opened) {
  const at = opened.indexOf(one)
  if (at < 0) return
  opened.splice(at, 1)
  releaseHandles()
  if (opened.length) return
  endPageKeys()
  document.removeEventListener('keydown', onAnyKey, { capture: true })
}

/** Hands Escape to what lies on top, in a page that does not tell of its keys itself. */
export function followEscape() {
  document.addEventListener('keydown', event => {
    if (event.key !== 'Escape' || event.isComposing || !opened.length) return
    event.preventDefault()
    escapeTopmost()
  })
}

/**
 * Lets Escape close a part of the page that covers nothing, whatever has the focus: a menu, or a page over a panel. It
 * lies over whatever is open as it opens.
 */
export function useEscape(escape: () => void, shown = () => true) {
  const one: Opened = { layer: 0, escape }
  function open() {
    one.layer = topmost()?.layer ?? 0
    hearEscape(one)
  }
  watch(shown, now => (now ? open() : endEscape(one)), { immediate: true })
  onBeforeUnmount(() => endEscape(one))
}
