import { ElementHandle } from 'puppeteer-core'

/**
 * In the page: waits until the element neither moves nor lies under something else, as a user does who wants to
 * press it. The answer says what was in the way for too long.
 */
async function becomePressable(
  element: Element,
  offset: { x: number; y: number } | undefined,
  limit: number,
) {
  const end = performance.now() + limit
  /** A page without a window has no frames. */
  const nextFrame = () => new Promise(done => [requestAnimationFrame(done), setTimeout(done, 100)])
  const moving = ['enter', 'leave'].map(way => `[class*="-${way}-active"]`).join()
  /** Buttons that change data take no press while they have only just come to their place. */
  const rest = element.closest('[data-steady], [data-row]') ? 600 : 0
  let place = ''
  let since = performance.now()
  for (;;) {
    const { x, y, width, height } = element.getBoundingClientRect()
    const before = place
    place = [x, y, width, height].join()
    if (place !== before) since = performance.now()
    const isAtRest = place === before && performance.now() - since >= rest
    const point = [x + (offset?.x ?? width / 2), y + (offset?.y ?? height / 2)] as const
    const top = element.ownerDocument.elementFromPoint(...point)
    const isOnTop = !top || top.contains(element) || element.contains(top)
    const isOfLabel = top?.closest('label')?.control === element
    if (!element.isConnected || (isAtRest && !element.closest(moving) && (isOnTop || isOfLabel))) return ''
    if (performance.now() > end) return `${place} under ${top?.outerHTML.slice(0, 200)}`
    await nextFrame()
  }
}

const patience = 10_000
const { clickablePoint } = ElementHandle.prototype

/** Every click and every hovering asks for this place. */
ElementHandle.prototype.clickablePoint = async function (offset) {
  const obstacle = await (this as ElementHandle<Element>).evaluate(becomePressable, offset, patience)
  if (obstacle) {
    // a locator tries again, and does not say why it gave up
    console.error(`cannot be pressed: ${obstacle}`)
    throw new Error(`cannot be pressed: ${obstacle}`)
  }
  return clickablePoint.call(this, offset)
}
