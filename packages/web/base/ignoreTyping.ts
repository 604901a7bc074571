import { rememberPlace } from './userPlace'

/** In ms. Who writes pauses no longer before he sees where he is. */
const pause = 1000
/** In ms. A desktop may show a window, and leave the keys with another one. */
const patience = 5000

/**
 * For a window that comes forward by itself: who writes in another program still does, until he pauses or presses
 * something here. To be called before it comes.
 */
export function ignoreTyping(): void {
  const { activeElement } = document
  if (document.hasFocus()) return
  const place = rememberPlace()
  // an input method writes past every key, and only into a field
  if (activeElement instanceof HTMLElement) activeElement.blur()

  const over = new AbortController()
  const options = { capture: true, signal: over.signal }
  function end() {
    clearTimeout(ending)
    over.abort()
    if (document.activeElement === document.body) place.goBack()
  }
  let ending = setTimeout(end, patience)
  function wait() {
    clearTimeout(ending)
    ending = setTimeout(end, pause)
  }
  function onKey(event: KeyboardEvent) {
    wait()
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  addEventListener('focus', event => event.target === window && wait(), options)
  addEventListener('keydown', onKey, options)
  addEventListener('pointerdown', end, options)
}
