/*
 * Keeps the last layout of the displays and answers from it without asking the host. A new one is
 * read when the host tells of a change or has been started again. `open` waits for the first
 * layout before it makes the object, so there is one to answer from at once.
 */
import { createCapture } from '#runtime/desktop/capture'
import { tellDisplayChanges } from '#runtime/desktop/displayChanges'
import type { Host } from '#runtime/desktop/host/host'
import { Emitter } from '#runtime/emitter'
import type { Display, Point, Screens, Size } from '#runtime/types'

/** Makes the desktop's points of what a system's host tells. */
export interface Layout {
  displays: Display[]
  toPoint(place: Point): Point
  /** Where the capturing library sees the display. */
  originOf(display: Display): Point
}

export class HostScreens
  extends Emitter<{ added: [Display]; removed: [Display]; changed: [Display] }>
  implements Screens
{
  /**
   * Both functions look up the layout when they are called, so capturing follows each refresh.
   */
  readonly #capture = createCapture(
    () => this.layout.displays,
    display => this.layout.originOf(display),
  )

  private constructor(
    private readonly host: Host,
    private readonly read: () => Promise<Layout>,
    public layout: Layout,
  ) {
    super()
    const refresh = () => void this.#refresh().catch((error: Error) => process.emitWarning(error))
    host.on('displays', refresh)
    host.keep(refresh)
  }

  static async open(host: Host, layoutOf: (told: unknown) => Layout) {
    const read = async () => layoutOf(await host.call('displays'))
    return new HostScreens(host, read, await read())
  }

  /**
   * The new layout is in place before the changes are told, so a listener that calls all() gets
   * the new displays. When the read fails, the old layout stays and a warning is given.
   */
  async #refresh() {
    const now = await this.read()
    const before = this.layout.displays
    this.layout = now
    tellDisplayChanges(this, before, now.displays)
  }

  all() {
    return this.layout.displays
  }
  async cursor() {
    return this.layout.toPoint(await this.host.call('cursor'))
  }
  capture(displayId: number) {
    return this.#capture.display(displayId)
  }
  sources(types: readonly ('screen' | 'window')[], thumbnail: Size) {
    return this.#capture.sources(types, thumbnail)
  }
}
