import type { Bounds } from '#constant/records'
import type { Display } from '#runtime/types'

export const notificationGeometry = {
  WINDOW_WIDTH: 344,
  WINDOW_MIN_HEIGHT: 78,
  WINDOW_MAX_HEIGHT: 110,
  /** To the lower right corner. */
  WINDOW_MARGIN: 16,
  /** For the panel of a desktop that does not tell of it. */
  TASKBAR_FALLBACK_RESERVE: 48,
} as const

const { WINDOW_WIDTH, WINDOW_MIN_HEIGHT, WINDOW_MAX_HEIGHT, WINDOW_MARGIN, TASKBAR_FALLBACK_RESERVE } =
  notificationGeometry

export const normalizeWindowHeight = (height: unknown): number =>
  Math.min(Math.max(Math.ceil(Number(height)) || 0, WINDOW_MIN_HEIGHT), WINDOW_MAX_HEIGHT)

/** Where a pop-up of that height belongs on the display. */
export function computeTargetBounds({
  workArea,
  bounds,
  height,
}: Pick<Display, 'workArea' | 'bounds'> & { height: number }): Bounds & { workAreaCorrupted: boolean } {
  const workAreaCorrupted = workArea.width >= bounds.width && workArea.height >= bounds.height
  const area = workAreaCorrupted ? { ...bounds, height: bounds.height - TASKBAR_FALLBACK_RESERVE } : workArea
  const target = normalizeWindowHeight(height)
  return {
    x: Math.round(area.x + area.width - WINDOW_WIDTH - WINDOW_MARGIN),
    y: Math.round(area.y + area.height - target - WINDOW_MARGIN),
    width: WINDOW_WIDTH,
    height: target,
    workAreaCorrupted,
  }
}
