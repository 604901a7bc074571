/*
 * Takes pictures of displays and windows with node-screenshots and makes thumbnails of them. A
 * display is first matched to a monitor of the library by its position; in a Wayland session
 * `captureApart` then takes the picture instead. `sources` starts its pictures without waiting for
 * one another and leaves out those that fail, while `display` passes a failure on.
 */
import type * as Screenshots from 'node-screenshots'
import { captureApart, isWaylandSession } from '#runtime/desktop/linux/waylandCapture'
import { encodePng, shrink } from '#runtime/desktop/picture'
import { RuntimeError } from '#runtime/errors'
import type { Display, Point, ScreenSource, Size } from '#runtime/types'

type Capture = typeof Screenshots
type Taken = Pick<Screenshots.Image, 'width' | 'height'> & {
  toPng(): Promise<Buffer>
  toRaw(): Promise<Uint8Array>
}

/** Loaded on the first picture: few people take any. */
export const loadCapture = async (): Promise<Capture> => {
  const module = (await import('node-screenshots')) as Capture & { default?: Capture }
  // The exports of a CommonJS module may arrive under `default`, depending on how it is loaded.
  return module.default ?? module
}

/**
 * Pictures of displays and windows. `originOf` tells where the library sees a display, given the scale that it has found:
 * it numbers them in its own way.
 */
export function createCapture(
  displays: () => Display[],
  originOf: (display: Display, scale: number) => Point,
) {
  const take = async (displayId: number) => {
    const display = displays().find(({ id }) => id === displayId)
    if (!display) throw new Error(`no display ${displayId}`)
    const { Monitor } = await loadCapture()
    const found = Monitor.all().find(monitor => {
      // The origin depends on the monitor's own scale, so it is worked out anew for each
      // candidate. If it gives x = 1706.67, a monitor at 1706 or 1707 matches, and one at 1709
      // does not.
      const { x, y } = originOf(display, monitor.scaleFactor())
      // where it divides, it rounds
      return Math.abs(monitor.x() - x) < 2 && Math.abs(monitor.y() - y) < 2
    })
    if (!found) throw new RuntimeError('NotSupported', 'this display cannot be captured')
    return isWaylandSession() ? captureApart('Monitor', found.id()) : found.captureImage()
  }
  return {
    display: async (displayId: number) => (await take(displayId)).toPng(),
    async sources(types: readonly ('screen' | 'window')[], thumbnail: Size): Promise<ScreenSource[]> {
      const sources: Promise<ScreenSource>[] = []
      if (types.includes('screen')) {
        for (const { id } of displays()) {
          const about = { id: `screen:${id}`, name: `Screen ${id}`, type: 'screen' as const, displayId: id }
          sources.push(source(about, () => take(id), thumbnail))
        }
      }
      if (types.includes('window')) {
        const { Window } = await loadCapture()
        for (const window of Window.all()) {
          if (window.isMinimized() || !window.title()) continue
          const about = { id: `window:${window.id()}`, name: window.title(), type: 'window' as const }
          const takeWindow = () =>
            isWaylandSession() ? captureApart('Window', window.id()) : window.captureImage()
          sources.push(source(about, takeWindow, thumbnail))
        }
      }
      // A window may close before its picture is taken; that must not cost the others theirs. The
      // order of the sources stays.
      const found = await Promise.allSettled(sources)
      return found.flatMap(result => (result.status === 'fulfilled' ? [result.value] : []))
    },
  }
}

async function source(
  about: Omit<ScreenSource, 'thumbnail'>,
  take: () => Promise<Taken>,
  size: Size,
): Promise<ScreenSource> {
  const image = await take()
  // Both sides have to fit: 160 by 120 still shrinks for a size of 160 by 100. Small pictures are
  // never enlarged.
  const fits = image.width <= size.width && image.height <= size.height
  if (fits) return { ...about, thumbnail: await image.toPng() }
  const { width, height } = image
  const small = shrink({ width, height, pixels: await image.toRaw() }, size)
  return { ...about, thumbnail: await encodePng(small) }
}
