/** Another page that has this one print answers for it by its own click. */
export const printing = { isSpent: false }

const presses = ['mousedown', 'touchend', 'keydown']

/**
 * The browser's dialog locks the window with all its tabs. So after a print that nobody has clicked for the next one needs
 * a click.
 */
export function pacePrints() {
  const print = window.print.bind(window)
  const renew = ({ isTrusted }: Event) => {
    if (isTrusted) printing.isSpent = false
  }
  for (const name of presses) addEventListener(name, renew, true)
  window.print = () => {
    const isClicked = navigator.userActivation.isActive
    if (printing.isSpent && !isClicked) return
    printing.isSpent = !isClicked
    print()
  }
}
