/** Another page that has this one print answers for it by its own click. */
export const printing = { isSpent: false }

const presses = ['mousedown', 'touchend', 'keydown']

/** The pages around a frame, as far as they are of its site. */
function pagesAround() {
  const found: Window[] = []
  try {
    for (let at: Window = window; at !== at.parent; found.push(at)) {
      at = at.parent
      void at.document
    }
  } catch {
    // one of another site tells nothing
  }
  return found
}

/**
 * The browser's dialog locks the window with all its tabs. So after a print that nobody has clicked for the next one needs
 * a click.
 */
export function pacePrints() {
  const print = window.print.bind(window)
  const renew = ({ isTrusted }: Event) => {
    if (isTrusted) printing.isSpent = false
  }
  const listen = (page: Window) => presses.forEach(name => page.addEventListener(name, renew, true))
  listen(window)
  window.print = () => {
    const isClicked = navigator.userActivation.isActive
    if (printing.isSpent && !isClicked) return
    printing.isSpent = !isClicked
    // the button for the next print may stand there
    if (printing.isSpent) pagesAround().forEach(listen)
    print()
  }
}
