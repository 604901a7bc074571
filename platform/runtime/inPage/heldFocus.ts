const fields = 'input, textarea, [contenteditable]:not([contenteditable="false"])'

/** So long the browser may need to settle who has the keys. */
const settling = 1000
/** In ms. So long it takes until a view has the keys that the page has given it. */
const handover = 100

const isView = (element: Element | null): element is HTMLElement => element?.localName === 'controlledframe'
const isSeen = (element: Element) => element.checkVisibility({ visibilityProperty: true })

/** In ms. So soon a shortcut leads to its field. */
const shortcutTime = 200
const leadsOn = /^(Tab|Enter|Escape)$/

/**
 * A click into a field, or a shortcut that opens it, takes the keys out of a web view. The browser sometimes gives them back
 * to the view a moment later, and what is typed then is lost. The field gets them again, unless the user has gone on
 * meanwhile.
 */
function holdChosenField() {
  let chosen: { field: HTMLElement; until: number } | undefined
  let shortcutAt = -Infinity
  const fieldAt = ({ target }: Event) =>
    target instanceof Element ? target.closest<HTMLElement>(fields) : null
  const choose = (field: HTMLElement | null, time: number) =>
    void (chosen = field ? { field, until: time + settling } : undefined)

  addEventListener('pointerdown', event => choose(fieldAt(event), event.timeStamp), true)
  addEventListener(
    'keydown',
    ({ key, ctrlKey, metaKey, timeStamp }) => {
      if (ctrlKey || metaKey) shortcutAt = timeStamp
      if (leadsOn.test(key)) chosen = undefined
    },
    true,
  )
  addEventListener(
    'focusin',
    event => {
      const field = fieldAt(event)
      if (field && event.timeStamp - shortcutAt < shortcutTime) choose(field, event.timeStamp)
    },
    true,
  )
  addEventListener(
    'focusout',
    ({ target, timeStamp }) => {
      const held = chosen
      if (held?.field !== target || timeStamp > held.until) return
      setTimeout(() => {
        if (chosen === held && isView(document.activeElement)) held.field.focus()
      })
    },
    true,
  )
}

/**
 * The same happens to whoever leaves a web view for another page of the window: the view gets the keys back when it is
 * out of sight already. They stay with the field or view that has them from then on.
 */
function keepFromUnseen(view: HTMLElement, before?: Element) {
  view.blur()
  if (before instanceof HTMLElement && (before.matches(fields) || isView(before)) && isSeen(before))
    before.focus()
}

/** So often a view is given the keys that does not take them. */
const mostTries = 5

/** And sometimes the view is marked as having the keys, while the page around still gets them. */
function giveOnceMore(view: HTMLElement, tries = 1) {
  if (document.activeElement !== view || !document.hasFocus()) return
  view.blur()
  view.focus()
  if (tries < mostTries) setTimeout(() => giveOnceMore(view, tries + 1), handover)
}

function followViews() {
  let lost: Element | undefined
  let check: ReturnType<typeof setTimeout> | undefined
  const look = () => {
    const before = lost
    lost = undefined
    const { activeElement } = document
    if (!isView(activeElement)) return
    if (!isSeen(activeElement)) return keepFromUnseen(activeElement, before)
    clearTimeout(check)
    check = setTimeout(() => giveOnceMore(activeElement), handover)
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
  holdChosenField()
  followViews()
}
