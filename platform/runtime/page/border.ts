/** Of a page that says nothing else: the browser would show its border black. */
const blank = 'rgb(255, 255, 255)'

/** A dialog that dims the page does not reach the border. The page says here with which colour it does so. */
const shadeName = '--window-shade'

/** The last of the colours over the others. The border takes plain ones alone. */
function blend(...colours: string[]) {
  const pen = new OffscreenCanvas(1, 1).getContext('2d')!
  for (const colour of colours) {
    pen.fillStyle = colour
    pen.fillRect(0, 0, 1, 1)
  }
  const [red, green, blue] = pen.getImageData(0, 0, 1, 1).data
  return `rgb(${red}, ${green}, ${blue})`
}

/**
 * The browser leaves a thin border around frameless windows, at which the user resizes them. It takes the colour
 * of the page, and follows it when the look changes.
 */
export function matchBorder() {
  const meta = document.createElement('meta')
  meta.name = 'theme-color'
  const match = () => {
    const style = getComputedStyle(document.body)
    const ground = style.backgroundColor === 'rgba(0, 0, 0, 0)' ? blank : style.backgroundColor
    const shade = style.getPropertyValue(shadeName)
    const colour = shade ? blend(ground, shade) : ground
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
