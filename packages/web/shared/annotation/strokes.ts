import type { Point } from '#constant/records'
import { type MosaicStyle, startMosaic } from './mosaic'
import type { Tool } from './toolSettings'

export type Pen = CanvasRenderingContext2D

/** One press with a tool, until the release. Points and lengths are those of the canvas. */
export interface Stroke {
  pen: Pen
  /** The picture as it was. */
  before: HTMLCanvasElement
  start: Point
  /** Canvas pixels for each pixel of the page. */
  scale: number
  sizeIndex: number
  mosaic: MosaicStyle
}

/** Gets the points since the last time. */
type Follow = (trail: readonly Point[]) => void

/** The arrow's head, in pixels of the page: the same for every line width. */
export const headLength = 10

/** Takes back what the moves before have drawn, on transparent parts, too. */
function restore(pen: Pen, before: HTMLCanvasElement) {
  pen.clearRect(0, 0, before.width, before.height)
  pen.drawImage(before, 0, 0)
}

/** Drawn anew with each move, from where the press was to where the pointer is. */
const stretched =
  (draw: (pen: Pen, from: Point, to: Point, scale: number) => void) =>
  ({ pen, before, start, scale }: Stroke): Follow =>
  trail => {
    const to = trail.at(-1)
    if (!to) return
    restore(pen, before)
    draw(pen, start, to, scale)
  }

function drawRectangle(pen: Pen, from: Point, to: Point) {
  pen.strokeRect(from.x, from.y, to.x - from.x, to.y - from.y)
}

function drawEllipse(pen: Pen, from: Point, to: Point) {
  const [width, height] = [Math.abs(to.x - from.x), Math.abs(to.y - from.y)]
  pen.beginPath()
  pen.ellipse((from.x + to.x) / 2, (from.y + to.y) / 2, width / 2, height / 2, 0, 0, 2 * Math.PI)
  pen.stroke()
}

function drawArrow(pen: Pen, from: Point, to: Point, scale: number) {
  const angle = Math.atan2(to.y - from.y, to.x - from.x)
  const [ahead, aside] = [Math.cos(angle), Math.sin(angle)].map(part => part * headLength * scale) as [
    number,
    number,
  ]
  pen.beginPath()
  pen.moveTo(from.x, from.y)
  pen.lineTo(to.x, to.y)
  pen.stroke()
  pen.beginPath()
  pen.moveTo(to.x + aside / 2, to.y - ahead / 2)
  pen.lineTo(to.x + ahead, to.y + aside)
  pen.lineTo(to.x - aside / 2, to.y + ahead / 2)
  pen.closePath()
  pen.fill()
  pen.stroke()
}

/** The line is drawn in one piece each time: its pieces would show where they overlap. */
function startFreeLine({ pen, before, start }: Stroke): Follow {
  const path = new Path2D()
  path.moveTo(start.x, start.y)
  return trail => {
    for (const { x, y } of trail) path.lineTo(x, y)
    restore(pen, before)
    pen.stroke(path)
  }
}

export const strokes: Record<Exclude<Tool, 'text'>, (stroke: Stroke) => Follow> = {
  rect: stretched(drawRectangle),
  circle: stretched(drawEllipse),
  arrow: stretched(drawArrow),
  graffiti: startFreeLine,
  mosaic: startMosaic,
}
