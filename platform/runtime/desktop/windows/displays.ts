import type { Layout } from '#runtime/desktop/host/screens'
import type { Bounds, Display, Point } from '#runtime/types'

/** As the system counts them: each display in pixels of its own. */
export interface PixelDisplay {
  bounds: Bounds
  workArea: Bounds
  scale: number
  primary: boolean
}

const meet = (start: number, length: number, otherStart: number, otherLength: number) =>
  start < otherStart + otherLength && otherStart < start + length

/** Where a display begins that lies beside one whose place is known. */
function besideOf(known: PixelDisplay, place: Bounds, { bounds, scale }: PixelDisplay): Point | undefined {
  const from = known.bounds
  const along = (distance: number) => Math.round(distance / known.scale)
  if (meet(bounds.y, bounds.height, from.y, from.height)) {
    const y = place.y + along(bounds.y - from.y)
    if (bounds.x === from.x + from.width) return { x: place.x + place.width, y }
    if (bounds.x + bounds.width === from.x) return { x: place.x - Math.round(bounds.width / scale), y }
  }
  if (meet(bounds.x, bounds.width, from.x, from.width)) {
    const x = place.x + along(bounds.x - from.x)
    if (bounds.y === from.y + from.height) return { x, y: place.y + place.height }
    if (bounds.y + bounds.height === from.y) return { x, y: place.y - Math.round(bounds.height / scale) }
  }
  return undefined
}

/**
 * The browser counts in points and scales each display by itself. So that none overlap and no gap opens between them,
 * it begins with the primary one and puts the others against those that are placed.
 */
export function layoutOf(told: unknown): Layout {
  const found = (told as PixelDisplay[]).toSorted((one, other) => Number(other.primary) - Number(one.primary))
  const placed = new Map<PixelDisplay, Bounds>()
  const put = (display: PixelDisplay, { x, y }: Point) => {
    const { scale, bounds } = display
    const size = { width: Math.round(bounds.width / scale), height: Math.round(bounds.height / scale) }
    placed.set(display, { x, y, ...size })
  }
  for (const start of found) {
    if (placed.has(start)) continue
    put(start, { x: Math.round(start.bounds.x / start.scale), y: Math.round(start.bounds.y / start.scale) })
    // The map grows while it is walked.
    for (const [known, place] of placed) {
      for (const display of found) {
        const beside = placed.has(display) ? undefined : besideOf(known, place, display)
        if (beside) put(display, beside)
      }
    }
  }

  const inPoints = ({ bounds, scale }: PixelDisplay, place: Bounds, point: Point): Point => ({
    x: place.x + Math.round((point.x - bounds.x) / scale),
    y: place.y + Math.round((point.y - bounds.y) / scale),
  })
  const origins = new Map<Display, Point>()
  const displays = [...placed].map(([display, place], at): Display => {
    const { workArea, scale, primary, bounds } = display
    const made = {
      id: at + 1,
      bounds: place,
      workArea: {
        ...inPoints(display, place, workArea),
        width: Math.round(workArea.width / scale),
        height: Math.round(workArea.height / scale),
      },
      scale,
      primary,
    }
    origins.set(made, { x: bounds.x, y: bounds.y })
    return made
  })
  return {
    displays,
    originOf: display => origins.get(display)!,
    toPoint(point) {
      const holds = ({ bounds: { x, y, width, height } }: PixelDisplay) =>
        point.x >= x && point.x < x + width && point.y >= y && point.y < y + height
      const entries = [...placed]
      const [display, place] = entries.find(([each]) => holds(each)) ?? entries[0]!
      return inPoints(display, place, point)
    },
  }
}
