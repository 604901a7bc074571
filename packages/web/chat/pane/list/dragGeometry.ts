export interface Point {
  x: number
  y: number
}

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

export interface SelectableRow {
  id?: string
  selectable: boolean
  rect: Box
}

export const dragRect = (a: Point, b: Point): Box => ({
  left: Math.min(a.x, b.x),
  top: Math.min(a.y, b.y),
  right: Math.max(a.x, b.x),
  bottom: Math.max(a.y, b.y),
})

export const passedDragThreshold = (a: Point, b: Point, threshold = 6): boolean =>
  Math.abs(a.x - b.x) >= threshold || Math.abs(a.y - b.y) >= threshold

export const passedVerticalDragThreshold = (a: Point, b: Point, threshold = 18): boolean =>
  Math.abs(a.y - b.y) >= threshold

/** Each id once, in the place where it came first. */
export const mergeSelectedIds = (base: readonly string[], hits: readonly string[], append: boolean) => [
  ...new Set([...(append ? base : []), ...hits].filter(Boolean)),
]

export const hitSelectableRows = (box: Box, rows: readonly SelectableRow[]): string[] =>
  rows.flatMap(({ id, selectable, rect }) => {
    const isHit =
      box.left < rect.right && box.right > rect.left && box.top < rect.bottom && box.bottom > rect.top
    return id && selectable && isHit ? id : []
  })

/** What has a use of its own for a press. */
const blocking =
  '.KW_IM-message-item .content, .more-state, .more-opr-checkbox, .more-opr-mask, .message-refresh-bottom, ' +
  'a, button, input, textarea, select, [draggable="true"]'

export function isDragBlockedTarget(target: Element | null, container: Element | null): boolean {
  if (!target || target === container) return false
  return !container?.contains(target) || Boolean(target.closest(blocking))
}

const BAND = 36
const STEP = 18

/** How far the list scrolls in a step while the pointer is near one of its ends, or beyond it. */
export function autoScrollSpeed(y: number, { top, bottom }: Pick<Box, 'top' | 'bottom'>): number {
  const above = top + BAND - y
  const below = y - (bottom - BAND)
  if (above > 0) return -Math.ceil((above / BAND) * STEP)
  return below > 0 ? Math.ceil((below / BAND) * STEP) : 0
}
