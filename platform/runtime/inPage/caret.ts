/** Milliseconds. */
const blinkFor = 5000

/**
 * The browser blinks the caret for ever and draws the window twice a second for it, which would be most of the work of
 * an idle client. So the caret stands still once it is left alone, as in the fields of the desktop itself.
 */
export function restCaret() {
  let timer: ReturnType<typeof setTimeout> | undefined
  let rest: Animation | undefined

  function standStill() {
    const field = document.activeElement
    // Unlike a style or a class, this changes nothing that an editor watches.
    if (field?.matches(':read-write'))
      rest = field.animate({ caretAnimation: 'manual' }, { fill: 'forwards' })
  }

  function blink() {
    rest?.cancel()
    rest = undefined
    clearTimeout(timer)
    timer = setTimeout(standStill, blinkFor)
  }

  for (const event of ['focus', 'keydown', 'pointerdown', 'input']) addEventListener(event, blink, true)
}
