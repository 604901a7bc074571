import type { Bounds, Point, Size } from '#constant/records'
import type { Stroke } from './strokes'

export interface MosaicStyle {
  /** Of the smallest blocks, in pixels of the page. */
  side: number
  /** A move covers all that lies between its two blocks, not the way alone. */
  coversBetween: boolean
}

/** Blocks that would end so near to the lower edge reach it. */
export const nearEdge = 10

/** The block under the pointer, whole within the picture. Nothing outside of it. */
export function blockAt({ x, y }: Point, side: number, picture: Size, scale: number): Bounds | undefined {
  if (x < 0 || y < 0 || x > picture.width || y > picture.height) return undefined
  const [right, bottom] = [Math.max(0, picture.width - side), Math.max(0, picture.height - side)]
  const [left, top] = [Math.max(0, x - side / 2), Math.max(0, y - side / 2)]
  return {
    x: Math.round(Math.min(left, right)),
    y: Math.round(top >= bottom - nearEdge * scale ? bottom : top),
    width: side,
    height: side,
  }
}

const around = (one: Bounds, other: Bounds): Bounds => ({
  x: Math.min(one.x, other.x),
  y: Math.min(one.y, other.y),
  width: Math.abs(one.x - other.x) + one.width,
  height: Math.abs(one.y - other.y) + one.height,
})

/** The blocks on the way from one to the other, the last one included. */
function between(from: Bounds, to: Bounds): Bounds[] {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const steps = Math.max(1, Math.ceil(Math.max(Math.abs(dx), Math.abs(dy)) / to.width))
  return Array.from({ length: steps }, (_, index) => {
    const share = (index + 1) / steps
    return { ...to, x: Math.round(from.x + dx * share), y: Math.round(from.y + dy * share) }
  })
}

export function averageColour(pixels: Uint8ClampedArray) {
  const sums = [0, 0, 0]
  for (let at = 0; at < pixels.length; at += 4) {
    for (const part of [0, 1, 2]) sums[part]! += pixels[at + part]!
  }
  return `rgb(${sums.map(sum => Math.round(sum / (pixels.length / 4))).join()})`
}

/**
 * Hides what lies under the pointer. The blocks are opaque, and made of the picture as it was before: drawn through or
 * over each other they would leave something to read.
 */
export function startMosaic({ pen, before, start, scale, sizeIndex, mosaic }: Stroke) {
  const side = Math.round(mosaic.side * (sizeIndex + 1) * scale)
  const original = before.getContext('2d')!
  let last = blockAt(start, side, before, scale)

  function cover(area: Bounds, { x, y, width, height }: Bounds) {
    pen.fillStyle = averageColour(original.getImageData(x, y, width, height).data)
    pen.fillRect(area.x, area.y, area.width, area.height)
  }

  if (last) cover(last, last)

  return (trail: readonly Point[]) => {
    for (const point of trail) {
      const block = blockAt(point, side, before, scale)
      if (!block) continue
      if (mosaic.coversBetween) cover(last ? around(last, block) : block, block)
      else for (const each of last ? between(last, block) : [block]) cover(each, each)
      last = block
    }
  }
}
