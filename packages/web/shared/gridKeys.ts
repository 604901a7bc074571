/** Of the line above or below, the button that stands nearest. */
function across(from: HTMLElement, onward: HTMLElement[]): HTMLElement | undefined {
  const line = onward.find(({ offsetTop }) => offsetTop !== from.offsetTop)?.offsetTop
  const distance = ({ offsetLeft }: HTMLElement) => Math.abs(offsetLeft - from.offsetLeft)
  return onward
    .filter(({ offsetTop }) => offsetTop === line)
    .sort((one, other) => distance(one) - distance(other))[0]
}

/** Arrows lead through the buttons of a grid, which Tab passes as one. From the grid itself they lead to the first. */
export function moveInGrid(event: KeyboardEvent): void {
  const { key, target, currentTarget } = event
  if (!key.startsWith('Arrow')) return
  event.preventDefault()
  const buttons = [...(currentTarget as Element).querySelectorAll('button')]
  const at = buttons.indexOf(target as HTMLButtonElement)
  const isBack = key === 'ArrowLeft' || key === 'ArrowUp'
  const onward = isBack && at >= 0 ? buttons.slice(0, at).reverse() : buttons.slice(at + 1)
  const isAcross = at >= 0 && (key === 'ArrowUp' || key === 'ArrowDown')
  const next = isAcross ? across(buttons[at]!, onward) : onward[0]
  next?.focus()
}
