import type { Bounds, Point, Size } from '#constant/records'

/** Corners and the middles of the edges, row by row. */
export const handles = ['p1', 'p2', 'p3', 'p4', 'p5', 'p6', 'p7', 'p8'] as const
export type Handle = (typeof handles)[number]

const leftHandles: readonly Handle[] = ['p1', 'p4', 'p6']
const rightHandles: readonly Handle[] = ['p3', 'p5', 'p8']
const upperHandles: readonly Handle[] = ['p1', 'p2', 'p3']
const lowerHandles: readonly Handle[] = ['p6', 'p7', 'p8']

const limit = (value: number, most: number) => Math.max(0, Math.min(value, most))

export const onPage = ({ x, y }: Point, page: Size): Point => ({
  x: limit(x, page.width),
  y: limit(y, page.height),
})

/** Whichever of them is the upper left one. */
export const spanned = (from: Point, to: Point): Bounds => ({
  x: Math.min(from.x, to.x),
  y: Math.min(from.y, to.y),
  width: Math.abs(from.x - to.x),
  height: Math.abs(from.y - to.y),
})

export const moved = (area: Bounds, distance: Point, page: Size): Bounds => ({
  ...area,
  x: limit(area.x + distance.x, page.width - area.width),
  y: limit(area.y + distance.y, page.height - area.height),
})

/** The handle's edges follow the pointer, over the opposite ones too; these stay. */
export function resized({ x, y, width, height }: Bounds, handle: Handle, pointer: Point): Bounds {
  const [right, bottom] = [x + width, y + height]
  const isLeft = leftHandles.includes(handle)
  const isUpper = upperHandles.includes(handle)
  const fixed = { x: isLeft ? right : x, y: isUpper ? bottom : y }
  return spanned(fixed, {
    x: isLeft || rightHandles.includes(handle) ? pointer.x : right,
    y: isUpper || lowerHandles.includes(handle) ? pointer.y : bottom,
  })
}

/** The part of the display's picture that lies under the selection; nothing where it has no pixel. */
export function pixelsUnder(area: Bounds, picture: Size, ratio: number): Bounds | undefined {
  const [x, y] = [Math.round(area.x * ratio), Math.round(area.y * ratio)]
  const width = Math.min(Math.round((area.x + area.width) * ratio), picture.width) - x
  const height = Math.min(Math.round((area.y + area.height) * ratio), picture.height) - y
  return width > 0 && height > 0 ? { x, y, width, height } : undefined
}

export const barWidth = 420
/** Of the bar with the options below it. */
const barRoom = 100

/** Below the selection, near the lower edge above it, and within it where there is no room above either. */
export function placeBar({ x, y, width, height }: Bounds, page: Size): Point {
  const left = Math.max(0, x + width - barWidth)
  const below = y + height + 10
  if (below <= page.height - barRoom) return { x: left, y: below }
  if (y > 50) return { x: left, y: y - 50 }
  return { x: Math.max(0, left - 5), y: Math.max(0, y + height - 120) }
}
