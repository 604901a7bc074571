import type { Layout } from '#runtime/desktop/host/screens'
import type { Bounds, Display, Point } from '#runtime/types'

/** As the system counts them: upwards, from the lower edge of the display with the menu bar, which comes first. */
export interface RisingDisplay {
  id: number
  frame: Bounds
  visibleFrame: Bounds
  scale: number
}

export function layoutOf(told: unknown): Layout {
  const found = told as RisingDisplay[]
  const height = found[0]?.frame.height ?? 0
  const turned = ({ x, y, width, height: own }: Bounds): Bounds => ({
    x,
    y: height - y - own,
    width,
    height: own,
  })
  return {
    displays: found.map(({ id, frame, visibleFrame, scale }, at): Display => ({
      id,
      bounds: turned(frame),
      workArea: turned(visibleFrame),
      scale,
      primary: at === 0,
    })),
    toPoint: ({ x, y }: Point) => ({ x: Math.round(x), y: Math.round(height - y) }),
    originOf: ({ bounds }) => bounds,
  }
}
