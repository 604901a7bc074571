/*
 * Keeps the list of an X server's displays and tells when one is added, removed or changed.
 * Opening reads the list before the object is handed out; afterwards server events queue new
 * readings, which are compared with the one before. The server counts in pixels, while the list is
 * in points, divided by the server's single scale. The origins in pixels are kept beside it for
 * captures.
 */
import { createCapture } from '#runtime/desktop/capture'
import { tellDisplayChanges } from '#runtime/desktop/displayChanges'
import type { XServer } from '#runtime/desktop/linux/xserver'
import { Emitter } from '#runtime/emitter'
import type { Bounds, Display, Point, Screens, Size } from '#runtime/types'

interface Randr {
  NotifyMask: Record<string, number>
  QueryVersion(major: number, minor: number, done: (error: Error | null, version: number[]) => boolean): void
  SelectInput(window: number, mask: number): void
  GetScreenResourcesCurrent(window: number, done: (error: Error | null, found: Resources) => boolean): void
  GetCrtcInfo(crtc: number, time: number, done: (error: Error | null, found: Crtc) => boolean): void
  GetOutputPrimary(window: number, done: (error: Error | null, output: number) => boolean): void
}
interface Resources {
  crtcs: number[]
}
interface Crtc extends Bounds {
  mode: number
  output: number[]
}

/**
 * Areas that do not meet give a size of zero or less, which the caller must sort out: 0 to 1920
 * against 2000 to 3000 gives a width of 1920 - 2000 = -80.
 */
const overlap = (one: Bounds, other: Bounds): Bounds => {
  const x = Math.max(one.x, other.x)
  const y = Math.max(one.y, other.y)
  return {
    x,
    y,
    width: Math.min(one.x + one.width, other.x + other.width) - x,
    height: Math.min(one.y + one.height, other.y + other.height) - y,
  }
}

export class LinuxScreens
  extends Emitter<{ added: [Display]; removed: [Display]; changed: [Display] }>
  implements Screens
{
  #displays: Display[] = []
  /** Readings come one after the other, so that a change is told once. */
  #turn = Promise.resolve()
  /** Where each display begins, in pixels. */
  #origins = new Map<number, Point>()
  readonly #capture = createCapture(
    () => this.#displays,
    ({ id }, scale) => {
      // Only ids of the latest reading have an origin; another one would throw here.
      const { x, y } = this.#origins.get(id)!
      return { x: x / scale, y: y / scale }
    },
  )

  /**
   * Private because the list stays empty until open has read it.
   */
  private constructor(
    private readonly x: XServer,
    private readonly randr: Randr | undefined,
  ) {
    super()
  }

  static async open(x: XServer) {
    const randr = await x.extension<Randr>('randr').catch(() => undefined)
    // The version must be agreed on before other requests; 1.3 brought GetScreenResourcesCurrent
    // and GetOutputPrimary.
    if (randr) await x.ask(done => randr.QueryVersion(1, 3, done))
    const screens = new LinuxScreens(x, randr)
    screens.#displays = await screens.#read()
    x.client.on('event', event => {
      // A panel can change the work area while the screens stay the same, so this property counts
      // as well.
      const isWorkArea = event.name === 'PropertyNotify' && event.atom === x.atoms._NET_WORKAREA
      if (event.name === 'RRScreenChangeNotify' || isWorkArea) screens.#refresh()
    })
    x.select(x.root, 'PropertyChange')
    randr?.SelectInput(x.root, randr.NotifyMask.ScreenChange!)
    return screens
  }

  #refresh() {
    // The old list is taken inside the turn, so it is what the reading before left. A failed
    // reading keeps that list, and the catch lets later turns run.
    this.#turn = this.#turn
      .then(async () => {
        const before = this.#displays
        this.#displays = await this.#read()
        tellDisplayChanges(this, before, this.#displays)
      })
      .catch(error => process.emitWarning(error as Error))
  }

  async #read(): Promise<Display[]> {
    const { x } = this
    const [areas, found] = await Promise.all([this.#workAreas(), this.#monitors()])
    this.#origins = new Map(found.map(({ id, bounds }) => [id, bounds]))
    // The primary display ends up first; the sort is stable, so the others keep their order.
    return found
      .map(({ id, bounds, primary }) => {
        // One area around all displays is cut to each: with two of 1920 by 1080 side by side and a
        // panel of 30 on top, the second gets x 1920, y 30, 1920 by 1050.
        const inside = areas
          .map(area => overlap(bounds, area))
          .filter(area => area.width > 0 && area.height > 0)
        // Without any area that meets the display, its full bounds count.
        const workArea = inside[0] ?? bounds
        return { id, bounds: this.#points(bounds), workArea: this.#points(workArea), scale: x.scale, primary }
      })
      .sort((one, other) => Number(other.primary) - Number(one.primary))
  }

  #points(bounds: Bounds): Bounds {
    const { scale } = this.x
    // Each value is rounded by itself: at a scale of 1.5, a width of 1366 gives 911.
    return {
      x: Math.round(bounds.x / scale),
      y: Math.round(bounds.y / scale),
      width: Math.round(bounds.width / scale),
      height: Math.round(bounds.height / scale),
    }
  }

  async #monitors(): Promise<{ id: number; bounds: Bounds; primary: boolean }[]> {
    const { x, randr } = this
    const all = randr ? await this.#outputs(randr) : []
    if (all.length) {
      // When the server names no primary display, the first one takes the part, so the list has
      // one in any case.
      if (!all.some(({ primary }) => primary)) all[0]!.primary = true
      return all
    }
    // Without the extension, or with no output in use, the whole root window counts as one
    // display.
    const { pixel_width: width, pixel_height: height } = x.display.screen[0]!
    return [{ id: x.root, bounds: { x: 0, y: 0, width, height }, primary: true }]
  }

  async #outputs(randr: Randr) {
    const { x } = this
    const [{ crtcs }, primary] = await Promise.all([
      x.ask<Resources>(done => randr.GetScreenResourcesCurrent(x.root, done)),
      x.ask<number>(done => randr.GetOutputPrimary(x.root, done)),
    ])
    const found = await Promise.all(crtcs.map(crtc => x.ask<Crtc>(done => randr.GetCrtcInfo(crtc, 0, done))))
    // A controller without a mode or an output shows nothing. Mirrored outputs share one
    // controller and make one display, named by the first output and primary if any of them is.
    return found
      .filter(({ mode, output }) => mode && output.length)
      .map(({ output, x, y, width, height }) => ({
        id: output[0]!,
        bounds: { x, y, width, height },
        primary: output.includes(primary),
      }))
  }

  /** In pixels. Some desktops tell one area for each display, the others one around all displays. */
  async #workAreas(): Promise<Bounds[]> {
    const { x } = this
    const each = await x.numbers(x.root, '_GTK_WORKAREAS_D0')
    // This property holds four numbers for each virtual desktop; only those of the first are used.
    const numbers = each.length ? each : (await x.numbers(x.root, '_NET_WORKAREA')).slice(0, 4)
    // An incomplete group at the end is dropped: 9 numbers give 2 areas, and none give an empty
    // list.
    return Array.from({ length: Math.floor(numbers.length / 4) }, (_, at) => {
      const [left = 0, top = 0, width = 0, height = 0] = numbers.slice(at * 4, at * 4 + 4)
      return { x: left, y: top, width, height }
    })
  }

  /**
   * A refresh puts a new array in place of this one, so a list fetched earlier does not follow
   * changes.
   */
  all() {
    return this.#displays
  }

  async cursor(): Promise<Point> {
    const { x } = this
    const found = await x.ask<{ rootX: number; rootY: number }>(done => x.client.QueryPointer(x.root, done))
    // Divided by the same scale as the displays, so that the point can be compared with their
    // bounds.
    return { x: Math.round(found.rootX / x.scale), y: Math.round(found.rootY / x.scale) }
  }

  capture(displayId: number) {
    return this.#capture.display(displayId)
  }
  sources(types: readonly ('screen' | 'window')[], thumbnail: Size) {
    return this.#capture.sources(types, thumbnail)
  }
}
