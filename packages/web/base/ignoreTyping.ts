import { winShow } from '#common/mainWindow'
import { askShell, hearShell } from '#common/shell'
import { noteHeldBack } from './heldBack'
import { isField } from './isInField'
import { expectNewPress } from './latePresses'
import { rememberPlace } from './userPlace'

/** In ms. Who writes pauses no longer before he sees where he is. */
const pause = 1000
/** In ms. A desktop may show a window, and leave the keys with another one. */
const patience = 5000

/**
 * For a window that comes forward by itself: who writes in another program still does, until he pauses or presses
 * something here. To be called before it comes.
 */
export async function ignoreTyping(): Promise<void> {
  // the page of a hidden window still believes to have the keys
  if (await askShell('win-isFocused').catch(() => document.hasFocus())) return
  const { activeElement } = document
  const place = rememberPlace()
  // an input method writes past every key, and only into a field
  if (isField(activeElement)) activeElement.blur()

  const over = new AbortController()
  const options = { capture: true, signal: over.signal }
  function end() {
    clearTimeout(ending)
    stopHearing()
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
    noteHeldBack(event)
  }
  const stopHearing = hearShell({
    'win-focus'() {
      expectNewPress()
      wait()
    },
  })
  expectNewPress()
  addEventListener('keydown', onKey, options)
  addEventListener('pointerdown', end, options)
}

/** Brings the window forward though nobody has asked for it. */
export async function comeForward(): Promise<void> {
  await ignoreTyping()
  await winShow()
}
