const fields = 'input, textarea, [contenteditable]:not([contenteditable="false"])'

/** So long the browser may need to settle who has the keys. */
const settling = 1000

/**
 * A click into a field takes the keys out of a web view. The browser sometimes gives them back to the view a moment
 * later, and what is typed then is lost. The field gets them again, unless the user has gone on meanwhile.
 */
export function holdFocus(): void {
  let clicked: { field: HTMLElement; until: number } | undefined
  const forget = () => void (clicked = undefined)

  addEventListener(
    'pointerdown',
    ({ target, timeStamp }) => {
      const field = target instanceof Element ? target.closest<HTMLElement>(fields) : null
      clicked = field ? { field, until: timeStamp + settling } : undefined
    },
    true,
  )
  addEventListener('keydown', forget, true)
  addEventListener(
    'focusout',
    ({ target, timeStamp }) => {
      const held = clicked
      if (held?.field !== target || timeStamp > held.until) return
      setTimeout(() => {
        if (clicked === held && document.activeElement?.localName === 'controlledframe') held.field.focus()
      })
    },
    true,
  )
}
