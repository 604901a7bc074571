/** Of a page that says nothing else: the browser would show its border black. */
const blank = 'rgb(255, 255, 255)'

/**
 * The browser leaves a thin border around frameless windows, at which the user resizes them. It takes the colour
 * of the page, and follows it when the look changes. Each change of it costs a megabyte for good: a dialog that dims the
 * page leaves the border as it is.
 */
export function matchBorder() {
  const meta = document.createElement('meta')
  meta.name = 'theme-color'
  const match = () => {
    const { backgroundColor } = getComputedStyle(document.body)
    const colour = backgroundColor === 'rgba(0, 0, 0, 0)' ? blank : backgroundColor
    if (meta.content !== colour) meta.content = colour
    if (!meta.isConnected) document.head.append(meta)
  }
  const start = () => {
    match()
    new MutationObserver(match).observe(document.body, { attributes: true })
    // Style sheets bring their colours when they have come in.
    document.addEventListener('load', match, true)
  }
  document.addEventListener('DOMContentLoaded', start, { once: true })
}
