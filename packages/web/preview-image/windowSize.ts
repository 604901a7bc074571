import type { Size } from '#constant/records'

const limit = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** So much less than the largest size a window may be. */
const play = 250
/** Of the screen, around the largest window. */
const margin = 200
const largest = { width: 800, height: 700 }
const unknownSide = 800

/**
 * How large the window shows a picture: its own size where that is neither tiny nor huge, else the nearest one in its
 * proportions. The longer side decides.
 */
export function pictureRoom({ width, height }: Partial<Size>, screen: Size): Size {
  const [w, h] = [Math.trunc(width || unknownSide), Math.trunc(height || unknownSide)]
  const most = {
    width: Math.min(largest.width, screen.width - margin),
    height: Math.min(largest.height, screen.height - margin),
  }
  const within = (side: keyof Size, value: number) => limit(value, most[side] - play, most[side])
  if (w > h) {
    const room = within('width', w)
    return { width: Math.trunc(room), height: Math.trunc(within('height', (room * h) / w)) }
  }
  const room = within('height', h)
  return { width: Math.trunc(within('width', (room * w) / h)), height: Math.trunc(room) }
}
