type Scrolled = Pick<Element, 'scrollTop' | 'clientHeight' | 'scrollHeight'>

/** Tells when a list has been scrolled to one of its ends. */
export function onScrollEdge(event: Event, { top, bottom }: { top?: () => void; bottom?: () => void }) {
  const { scrollTop, clientHeight, scrollHeight } = event.target as unknown as Scrolled
  if (scrollTop === 0) top?.()
  if (scrollTop + clientHeight >= scrollHeight - 5) bottom?.()
}

type Wheel = Pick<WheelEvent, 'deltaX' | 'deltaY' | 'preventDefault'> & { wheelDelta?: number }

/** Lets the wheel of a mouse scroll a row sideways. */
export function wheelScrollHorizontal(event: Wheel, element: Pick<Element, 'scrollLeft'>, divisor = 2) {
  if (event.deltaX) return
  event.preventDefault()
  element.scrollLeft += (event.wheelDelta ? -event.wheelDelta : 40 * event.deltaY) / divisor
}

/** Scrolls a row until the item shows whole. */
export function scrollIntoViewHorizontal(container: HTMLElement, item: HTMLElement, margin = 10) {
  const start = item.offsetLeft
  const end = start + item.offsetWidth + margin
  const { scrollLeft, clientWidth } = container
  if (start < scrollLeft) container.scrollTo({ left: start, behavior: 'smooth' })
  else if (end > scrollLeft + clientWidth) container.scrollTo({ left: end - clientWidth, behavior: 'smooth' })
}

let canvas: CanvasRenderingContext2D | null | undefined

/** The width in pixels that a text takes in a font ("normal 14px", in the page's family), without laying it out. */
export function getFontWidth(text: string, font: string): number {
  canvas ??= document.createElement('canvas').getContext('2d')
  if (!canvas) return 0
  // a font without a family would be ignored
  canvas.font = font.endsWith('px') ? `${font} ${getComputedStyle(document.body).fontFamily}` : font
  return canvas.measureText(text).width
}
