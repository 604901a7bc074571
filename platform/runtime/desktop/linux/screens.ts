import type * as Screenshots from 'node-screenshots'
import { tellDisplayChanges } from '#runtime/desktop/displayChanges'
import type { XServer } from '#runtime/desktop/linux/xserver'
import { encodePng, shrink } from '#runtime/desktop/picture'
import { Emitter } from '#runtime/emitter'
import { RuntimeError } from '#runtime/errors'
import type { Bounds, Display, Point, Screens, ScreenSource, Size } from '#runtime/types'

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
type Capture = typeof Screenshots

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

  private constructor(
    private readonly x: XServer,
    private readonly randr: Randr | undefined,
  ) {
    super()
  }

  static async open(x: XServer) {
    const randr = await x.extension<Randr>('randr').catch(() => undefined)
    if (randr) await x.ask(done => randr.QueryVersion(1, 3, done))
    const screens = new LinuxScreens(x, randr)
    screens.#displays = await screens.#read()
    x.client.on('event', event => {
      const isWorkArea = event.name === 'PropertyNotify' && event.atom === x.atoms._NET_WORKAREA
      if (event.name === 'RRScreenChangeNotify' || isWorkArea) screens.#refresh()
    })
    x.select(x.root, 'PropertyChange')
    randr?.SelectInput(x.root, randr.NotifyMask.ScreenChange!)
    return screens
  }

  #refresh() {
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
    return found
      .map(({ id, bounds, primary }) => {
        const inside = areas
          .map(area => overlap(bounds, area))
          .filter(area => area.width > 0 && area.height > 0)
        const workArea = inside[0] ?? bounds
        return { id, bounds: this.#points(bounds), workArea: this.#points(workArea), scale: x.scale, primary }
      })
      .sort((one, other) => Number(other.primary) - Number(one.primary))
  }

  #points(bounds: Bounds): Bounds {
    const { scale } = this.x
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
      if (!all.some(({ primary }) => primary)) all[0]!.primary = true
      return all
    }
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
    const numbers = each.length ? each : (await x.numbers(x.root, '_NET_WORKAREA')).slice(0, 4)
    return Array.from({ length: Math.floor(numbers.length / 4) }, (_, at) => {
      const [left = 0, top = 0, width = 0, height = 0] = numbers.slice(at * 4, at * 4 + 4)
      return { x: left, y: top, width, height }
    })
  }

  all() {
    return this.#displays
  }

  async cursor(): Promise<Point> {
    const { x } = this
    const found = await x.ask<{ rootX: number; rootY: number }>(done => x.client.QueryPointer(x.root, done))
    return { x: Math.round(found.rootX / x.scale), y: Math.round(found.rootY / x.scale) }
  }

  async capture(displayId: number) {
    const image = await (await this.#monitor(displayId)).captureImage()
    return image.toPng()
  }

  /** The capturing library numbers monitors in its own way: the place on the desktop tells which is which. */
  async #monitor(displayId: number) {
    const display = this.#displays.find(({ id }) => id === displayId)
    if (!display) throw new Error(`no display ${displayId}`)
    const { Monitor } = await loadCapture()
    const { scale } = this.x
    const monitors = Monitor.all()
    const found = monitors.find(
      monitor =>
        Math.round(monitor.x() / scale) === display.bounds.x &&
        Math.round(monitor.y() / scale) === display.bounds.y,
    )
    if (!found) throw new RuntimeError('NotSupported', 'this display cannot be captured')
    return found
  }

  async sources(types: readonly ('screen' | 'window')[], thumbnail: Size): Promise<ScreenSource[]> {
    const sources: Promise<ScreenSource>[] = []
    if (types.includes('screen')) {
      for (const { id } of this.#displays) {
        const take = async () => (await this.#monitor(id)).captureImage()
        sources.push(
          source(
            { id: `screen:${id}`, name: `Screen ${id}`, type: 'screen', displayId: id },
            take,
            thumbnail,
          ),
        )
      }
    }
    if (types.includes('window')) {
      const { Window } = await loadCapture()
      for (const window of Window.all()) {
        if (window.isMinimized() || !window.title()) continue
        const about = { id: `window:${window.id()}`, name: window.title(), type: 'window' as const }
        sources.push(source(about, () => window.captureImage(), thumbnail))
      }
    }
    const found = await Promise.allSettled(sources)
    return found.flatMap(result => (result.status === 'fulfilled' ? [result.value] : []))
  }
}

/** Loaded on the first picture: few people take any. */
const loadCapture = async (): Promise<Capture> => {
  const module = (await import('node-screenshots')) as Capture & { default?: Capture }
  return module.default ?? module
}

async function source(
  about: Omit<ScreenSource, 'thumbnail'>,
  take: () => Promise<Screenshots.Image>,
  size: Size,
): Promise<ScreenSource> {
  const image = await take()
  const fits = image.width <= size.width && image.height <= size.height
  if (fits) return { ...about, thumbnail: await image.toPng() }
  const { width, height } = image
  const small = shrink({ width, height, pixels: await image.toRaw() }, size)
  return { ...about, thumbnail: await encodePng(small) }
}
