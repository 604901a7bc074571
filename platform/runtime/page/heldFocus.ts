const fields = 'input, textarea, [contenteditable]:not([contenteditable="false"])'

/** So long the browser may need to settle who has the keys. */
const settling = 1000

const isView = (element: Element | null): element is HTMLElement => element?.localName === 'controlledframe'
const isSeen = (element: Element) => element.checkVisibility({ visibilityProperty: true })

/**
 * A click into a field takes the keys out of a web view. The browser sometimes gives them back to the view a moment
 * later, and what is typed then is lost. The field gets them again, unless the user has gone on meanwhile.
 */
function holdClickedField() {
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
        if (clicked === held && isView(document.activeElement)) held.field.focus()
      })
    },
    true,
  )
}

/**
 * The same happens to whoever leaves a web view for another page of the window: the view gets the keys back when it is
 * out of sight already. They stay with the field or view that has them from then on.
 */
function keepFromUnseen() {
  let lost: Element | undefined
  const look = () => {
    const before = lost
    lost = undefined
    const { activeElement } = document
    if (!isView(activeElement) || isSeen(activeElement)) return
    activeElement.blur()
    if (before instanceof HTMLElement && (before.matches(fields) || isView(before)) && isSeen(before))
      before.focus()
  }
  // while they are told, the change is not over
  addEventListener(
    'focusout',
    ({ target }) => {
      lost = target as Element
      setTimeout(look)
    },
    true,
  )
  addEventListener('blur', ({ target }) => void (target === window && setTimeout(look)), true)
}

export function holdFocus(): void {
  holdClickedField()
  keepFromUnseen()
}
