/** Below this a press is a click. */
const threshold = 4
/** What the pointer does there stays theirs. */
const ownDrags = 'input, textarea, select, video, audio, canvas, [contenteditable], [draggable="true"]'

type Move = (offset: { moveX: number; moveY: number }) => void

/** Pieces of a text have no scroll bars, and no size of their own. */
const isOnScrollBar = ({ target, offsetX, offsetY }: MouseEvent) =>
  target instanceof Element &&
  target.clientWidth > 0 &&
  (offsetX > target.clientWidth || offsetY > target.clientHeight)

function swallow(event: Event) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** A widget lies on the desktop: it takes no keys, and wherever its page is dragged the window goes along. */
export function followDrags(move: Move) {
  let last: { x: number; y: number } | undefined
  let isMoving = false

  const listen = <Name extends keyof WindowEventMap>(
    name: Name,
    run: (event: WindowEventMap[Name]) => void,
  ) => addEventListener(name, run, true)
  const stop = () => (last = undefined)

  listen('keydown', swallow)
  listen('dragstart', event => last && event.preventDefault())
  listen('pointerdown', event => {
    isMoving = false
    const isOwn = event.target instanceof Element && event.target.closest(ownDrags)
    if (event.button !== 0 || isOwn || isOnScrollBar(event)) return
    last = { x: event.screenX, y: event.screenY }
  })
  listen('pointermove', event => {
    if (!last) return
    const [moveX, moveY] = [event.screenX - last.x, event.screenY - last.y]
    if (!isMoving && Math.hypot(moveX, moveY) < threshold) return
    if (!isMoving) document.documentElement.setPointerCapture(event.pointerId)
    isMoving = true
    last = { x: event.screenX, y: event.screenY }
    getSelection()?.removeAllRanges()
    move({ moveX, moveY })
  })
  listen('pointerup', stop)
  listen('pointercancel', stop)
  listen('click', event => isMoving && swallow(event))
}
