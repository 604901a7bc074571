import { $eventbus } from '#common/eventbus'

/** "=" and "-", in both numberings, and those of the keypad. */
const zoomKeys = new Set([61, 187, 173, 189, 107, 109])

const hasCommandKey = ({ ctrlKey, metaKey }: KeyboardEvent) => ctrlKey || metaKey

function onKeydown(event: KeyboardEvent) {
  // it chooses among the words of the input method, or ends one
  if (event.isComposing) return
  if (hasCommandKey(event) && zoomKeys.has(event.keyCode)) event.preventDefault()
  $eventbus.$emit('onkeydown', event)
  if (event.keyCode) $eventbus.$emit('dialogOnKeyDown', event.keyCode)
}

/** Tells the page of its keys. The page is zoomed by the client's settings alone. */
export function followKeys() {
  document.addEventListener('keydown', onKeydown)
  return () => document.removeEventListener('keydown', onKeydown)
}
