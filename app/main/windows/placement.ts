import type { Bounds, Size } from '#constant/records'
import type { Display } from '#runtime/types'

/** So much of a window has to be seen that it can be taken with the mouse. */
const graspable = { width: 80, height: 24 }

const overlap = (a: Bounds, b: Bounds): Size => ({
  width: Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x),
  height: Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y),
})

const seenArea = (bounds: Bounds, { workArea }: Display) => {
  const { width, height } = overlap(bounds, workArea)
  return Math.max(width, 0) * Math.max(height, 0)
}

export function centredIn(area: Bounds, size: Size): Bounds {
  const width = Math.min(size.width, area.width)
  const height = Math.min(size.height, area.height)
  return {
    x: area.x + Math.round((area.width - width) / 2),
    y: area.y + Math.round((area.height - height) / 2),
    width,
    height,
  }
}

/** The display that shows most of the bounds; the primary one, which is the first, when none does. */
export function displayOf(bounds: Bounds, displays: readonly Display[]): Display {
  return displays.reduce((best, display) =>
    seenArea(bounds, display) > seenArea(bounds, best) ? display : best,
  )
}

/** Moved as far as it takes to see the whole window. */
export function wholeIn({ x, y, width, height }: Bounds, area: Bounds): Bounds {
  const inside = (wanted: number, length: number, start: number, room: number) =>
    Math.max(start, Math.min(wanted, start + room - length))
  return {
    x: inside(x, width, area.x, area.width),
    y: inside(y, height, area.y, area.height),
    width,
    height,
  }
}

/**
 * Where the window was. It comes back into sight when most of it lies beyond the edge, and to the middle of the primary
 * display (the first) when that place is gone. Among other displays than it was left on (`isElsewhere`) nobody has put a
 * part of it beyond the edge: there all of it comes into sight.
 */
export function reachable(bounds: Bounds, displays: readonly Display[], isElsewhere = false): Bounds {
  const isSeen = displays.some(({ workArea }) => {
    const seen = overlap(bounds, workArea)
    return (
      seen.width >= Math.min(graspable.width, bounds.width) &&
      seen.height >= Math.min(graspable.height, bounds.height)
    )
  })
  if (!isSeen) return centredIn(displays[0]!.workArea, bounds)
  const { workArea } = displayOf(bounds, displays)
  if (isElsewhere) {
    const width = Math.min(bounds.width, workArea.width)
    const height = Math.min(bounds.height, workArea.height)
    return wholeIn({ ...bounds, width, height }, workArea)
  }
  const seen = displays.reduce((sum, display) => sum + seenArea(bounds, display), 0)
  const isHidden = seen < (bounds.width * bounds.height) / 2
  return isHidden ? wholeIn(bounds, workArea) : bounds
}
