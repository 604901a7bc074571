import { setTimeout as wait } from 'node:timers/promises'
import * as driver from 'puppeteer-core'
import { ElementHandle, type Keyboard } from 'puppeteer-core'

/** The driver exports it without telling its type. */
const { CdpKeyboard } = driver as unknown as { CdpKeyboard: { prototype: Keyboard } }

interface Point {
  x: number
  y: number
}

/**
 * In the page: waits until the element neither moves nor lies under something else, as a user does who wants to
 * press it. The answer says what was in the way for too long.
 */
async function becomePressable(element: Element, offset: Point | undefined, limit: number) {
  const end = performance.now() + limit
  /** A page without a window has no frames. */
  const nextFrame = () => new Promise(done => [requestAnimationFrame(done), setTimeout(done, 100)])
  /** Also a long list that scrolls: meanwhile it takes no press. */
  const moving = ['-enter-active', '-leave-active'].map(name => `[class*="${name}"]`)
  moving.push('[style*="pointer-events: none"]')
  let place = ''
  for (;;) {
    const { x, y, width, height } = element.getBoundingClientRect()
    const before = place
    place = [x, y, width, height].join()
    const isAtRest = place === before && !element.closest(moving.join())
    const point = [x + (offset?.x ?? width / 2), y + (offset?.y ?? height / 2)] as const
    const topmost = element.ownerDocument.elementFromPoint(...point)
    const isOnTop = !topmost || topmost.contains(element) || element.contains(topmost)
    const isOfLabel = topmost?.closest('label')?.control === element
    if (!element.isConnected || (isAtRest && (isOnTop || isOfLabel))) break
    if (performance.now() > end) return `${place} under ${topmost?.outerHTML.slice(0, 200)}`
    await nextFrame()
  }
  // a press is for what lay there before, unless the user has moved it himself
  dispatchEvent(new Event('wheel'))
  return ''
}

const patience = 10_000
const { clickablePoint } = ElementHandle.prototype

async function pointOf(element: ElementHandle, offset?: Point): Promise<Point> {
  const obstacle = await (element as ElementHandle<Element>).evaluate(becomePressable, offset, patience)
  if (obstacle) {
    // a locator tries again, and does not say why it gave up
    console.error(`cannot be pressed: ${obstacle}`)
    throw new Error(`cannot be pressed: ${obstacle}`)
  }
  return clickablePoint.call(element, offset)
}

/** In ms. Where the hand still is, a button may just have changed its meaning, which takes a look. */
const look = 550
const hands = new WeakMap<object, Point>()

/** Every click and every hovering asks for this place. */
ElementHandle.prototype.clickablePoint = async function (offset) {
  const page = this.frame.page()
  let point = await pointOf(this, offset)
  const hand = hands.get(page)
  if (hand && Math.hypot(point.x - hand.x, point.y - hand.y) < 60) {
    await wait(look)
    point = await pointOf(this, offset)
  }
  hands.set(page, point)
  return point
}

/**
 * In the page: the next press is not let through if the element has moved from under the pointer since the hand
 * looked, as in a list that a busy computer is still filling.
 */
function watchPress(element: Element) {
  const listening = new AbortController()
  const end = () => listening.abort()
  let isMissed: boolean | undefined
  const heard = new Promise<boolean>(done => {
    function onPress(event: Event) {
      const { x, y, target, isTrusted } = event as PointerEvent
      const { left, right, top, bottom } = element.getBoundingClientRect()
      // the page itself may hand the press on to where the element lies now
      const isHit = isTrusted
        ? x >= left && x <= right && y >= top && y <= bottom
        : element.contains(target as Element)
      isMissed ??= element.isConnected && !isHit
      done(isMissed)
      if (!isMissed) return end()
      event.stopImmediatePropagation()
      event.preventDefault()
    }
    for (const name of [
      'pointerdown',
      'mousedown',
      'pointerup',
      'mouseup',
      'click',
      'dblclick',
      'contextmenu',
    ])
      addEventListener(name, onPress, { capture: true, signal: listening.signal })
  })
  return { heard, end }
}

/** In ms. A page that has closed, or has kept the press to itself, does not say where it fell. */
const answerTime = 500
const { click } = ElementHandle.prototype

ElementHandle.prototype.click = async function (options) {
  // who names a place may mean one beside the element
  if (options?.offset) return click.call(this, options)
  for (;;) {
    const press = await (this as ElementHandle<Element>).evaluateHandle(watchPress)
    const isMissed = press.evaluate(({ heard }) => heard).catch(() => false)
    try {
      await click.call(this, options)
    } catch (error) {
      // else the page would stay deaf to all other presses
      void press.evaluate(({ end }) => end()).catch(() => {})
      throw error
    }
    const answer = await Promise.race([isMissed, wait(answerTime)])
    if (answer !== false) void press.evaluate(({ end }) => end()).catch(() => {})
    if (!answer) return undefined
  }
}

/** In ms. So long Enter, and the blank that presses a button, are for what had the focus before. */
const reaction = 600
const { down, sendCharacter } = CdpKeyboard.prototype
/** Keyboards that have written since they last did something else: who writes means the place where he does. */
const writing = new WeakSet<Keyboard>()

CdpKeyboard.prototype.down = async function (key, options) {
  const isPress = ['Enter', 'Space', ' '].includes(key)
  if (isPress && !writing.has(this)) await wait(reaction)
  writing[key.length === 1 && key !== ' ' ? 'add' : 'delete'](this)
  return down.call(this, key, options)
}
CdpKeyboard.prototype.sendCharacter = function (char) {
  writing.add(this)
  return sendCharacter.call(this, char)
}
