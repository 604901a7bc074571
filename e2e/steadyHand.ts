import * as driver from 'puppeteer-core'
import { ElementHandle, type Keyboard, type Mouse } from 'puppeteer-core'

/** The driver exports them without telling their types. */
const { CdpKeyboard, CdpMouse } = driver as unknown as {
  CdpKeyboard: { prototype: Keyboard }
  CdpMouse: { prototype: Mouse }
}

interface Point {
  x: number
  y: number
}

/**
 * In the page: waits until the element neither moves nor lies under something else, as a user does who wants to
 * press it. The answer says what was in the way for too long.
 */
async function becomePressable(
  element: Element,
  offset: Point | undefined,
  pointer: Point | undefined,
  /** In ms. So long a row that has come to its place gets no press of a hand on its way. */
  unseen: number,
  limit: number,
) {
  const end = performance.now() + limit
  /** A page without a window has no frames. */
  const nextFrame = () => new Promise(done => [requestAnimationFrame(done), setTimeout(done, 100)])
  /** Also a long list that scrolls: meanwhile it takes no press. */
  const moving = ['-enter-active', '-leave-active'].map(name => `[class*="${name}"]`)
  moving.push('[style*="pointer-events: none"]')
  /** Whether the hand rests on it already, or on the row in which it stands. */
  function isUnderHand() {
    const around = [element]
    const things = 'button, a, label, li, article, [role=option], [role=tab], [role=menuitem], [data-id]'
    for (let thing = element.closest(things); thing; thing = thing.parentElement?.closest(things) ?? null)
      around.push(thing)
    return around.some(thing => {
      const { left, right, top, bottom } = thing.getBoundingClientRect()
      return pointer && pointer.x >= left && pointer.x <= right && pointer.y >= top && pointer.y <= bottom
    })
  }
  let place = ''
  let since = performance.now()
  for (;;) {
    const { x, y, width, height } = element.getBoundingClientRect()
    const before = place
    place = [x, y, width, height].join()
    if (place !== before) since = performance.now()
    // a press is for what lay there before
    const isRow = element.closest('[role=option], [role=tab], [role=treeitem], li, article, [data-id]')
    const rest = isUnderHand() ? 550 : isRow ? unseen : 0
    const isAtRest = place === before && performance.now() - since >= rest
    const point = [x + (offset?.x ?? width / 2), y + (offset?.y ?? height / 2)] as const
    const topmost = element.ownerDocument.elementFromPoint(...point)
    const isOnTop = !topmost || topmost.contains(element) || element.contains(topmost)
    const isOfLabel = topmost?.closest('label')?.control === element
    if (!element.isConnected || (isAtRest && !element.closest(moving.join()) && (isOnTop || isOfLabel)))
      return ''
    if (performance.now() > end) return `${place} under ${topmost?.outerHTML.slice(0, 200)}`
    await nextFrame()
  }
}

const { move } = CdpMouse.prototype
const pointers = new WeakMap<Mouse, Point & { time: number }>()
CdpMouse.prototype.move = function (x, y, options) {
  pointers.set(this, { x, y, time: performance.now() })
  return move.call(this, x, y, options)
}

const patience = 10_000
const { clickablePoint } = ElementHandle.prototype

/** Every click and every hovering asks for this place. */
ElementHandle.prototype.clickablePoint = async function (offset) {
  const pointer = pointers.get(this.frame.page().mouse)
  const element = this as ElementHandle<Element>
  const unseen = pointer ? 300 - (performance.now() - pointer.time) : 0
  const obstacle = await element.evaluate(becomePressable, offset, pointer, unseen, patience)
  if (obstacle) {
    // a locator tries again, and does not say why it gave up
    console.error(`cannot be pressed: ${obstacle}`)
    throw new Error(`cannot be pressed: ${obstacle}`)
  }
  return clickablePoint.call(this, offset)
}

/** In ms. So long Enter, and the blank that presses a button, are for what had the focus before. */
const reaction = 600
const { down, sendCharacter } = CdpKeyboard.prototype
/** Keyboards that have written since they last did something else: who writes means the place where he does. */
const writing = new WeakSet<Keyboard>()

CdpKeyboard.prototype.down = async function (key, options) {
  const isPress = ['Enter', 'Space', ' '].includes(key)
  if (isPress && !writing.has(this)) await new Promise(done => setTimeout(done, reaction))
  writing[key.length === 1 && key !== ' ' ? 'add' : 'delete'](this)
  return down.call(this, key, options)
}
CdpKeyboard.prototype.sendCharacter = function (char) {
  writing.add(this)
  return sendCharacter.call(this, char)
}
