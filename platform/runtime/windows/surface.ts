import { setTimeout as sleep } from 'node:timers/promises'
import { inflate } from '#runtime/windows/bounds'
import type { Channel, Commands } from '#runtime/browser/connection'
import { Emitter } from '#runtime/emitter'
import type { Bounds, NativeWindow, QuietWindow, Screens, Size, WindowState } from '#runtime/types'
import type { WindowWatch } from '#runtime/windows/windowWatch'

export type SurfaceEvents = {
  bounds: [Bounds]
  state: [WindowState]
  focus: []
  blur: []
}

/** The place of a window on the screen. Bounds are those of its page, without the browser's thin edge. */
export interface Surface extends Emitter<SurfaceEvents> {
  readonly native: QuietWindow | undefined
  place(bounds: Bounds): Promise<void>
  setState(state: WindowState): Promise<void>
  show(focus: boolean): Promise<void>
  hide(): Promise<void>
  focus(): Promise<void>
  gone(): void
}

/** The browser keeps so much around a page for resizing, unless the window fills the screen. */
const edge = 4
const browserStates = {
  normal: 'normal',
  minimized: 'minimized',
  maximized: 'maximized',
  fullScreen: 'fullscreen',
} as const
/** The size of the whole window for one of its page. */
export const withEdge = ({ width, height }: Size): Size => ({
  width: width + 2 * edge,
  height: height + 2 * edge,
})

const fills = (state: WindowState) => state === 'maximized' || state === 'fullScreen'

/** The browser's own way to a window, which takes no hidden one and goes from 'minimized' to what was before. */
export class BrowserWindow {
  #turn: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly browser: Channel,
    readonly windowId: number,
  ) {}

  /** Of the whole window, with its edge. */
  async look(): Promise<{ bounds: Bounds; state: WindowState }> {
    const { bounds } = await this.browser.send('Browser.getWindowBounds', { windowId: this.windowId })
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState = 'normal' } = bounds
    return {
      bounds: { x, y, width, height },
      state: windowState === 'fullscreen' ? 'fullScreen' : windowState,
    }
  }

  place(bounds: Bounds) {
    const { x: left, y: top, width, height } = inflate(bounds, edge)
    return this.#inTurn(() => this.#set({ left, top, width, height }))
  }

  /**
   * The way to another state may lead over one or two others: from full screen and from 'minimized' only the normal
   * one is allowed, and restored from 'minimized' a window is what it was before.
   */
  setState(state: WindowState) {
    return this.#inTurn(() => this.#lead(browserStates[state]))
  }

  /** Two wishes at once would undo each other: the last one holds. */
  #inTurn(change: () => Promise<void>) {
    const changed = this.#turn.then(change)
    this.#turn = changed.catch(() => {})
    return changed
  }

  async #lead(wanted: (typeof browserStates)[WindowState]) {
    let now = await this.#state()
    for (let step = 0; now !== wanted && step < 5; step++) {
      const before = now
      await this.#set({ windowState: now === 'fullscreen' || now === 'minimized' ? 'normal' : wanted })
      for (let look = 0; now === before && look < 50; look++) {
        if (look) await sleep(10)
        now = await this.#state()
      }
    }
  }

  async #state() {
    const { bounds } = await this.browser.send('Browser.getWindowBounds', { windowId: this.windowId })
    return bounds.windowState
  }

  async #set(bounds: Commands['Browser.setWindowBounds']['paramsType'][0]['bounds']) {
    await this.browser.send('Browser.setWindowBounds', { windowId: this.windowId, bounds })
  }
}

/** Without a screen: what is asked for holds at once. One window at a time has the focus, the last one shown. */
class MemorySurface extends Emitter<SurfaceEvents> implements Surface {
  static readonly #order: MemorySurface[] = []
  readonly native = undefined
  #bounds: Bounds | undefined
  #state: WindowState = 'normal'
  #shownState: WindowState = 'normal'

  constructor(
    private readonly window: BrowserWindow,
    private readonly screens: Screens,
  ) {
    super()
  }

  async place(bounds: Bounds) {
    this.#bounds = bounds
    if (this.#state !== 'normal') return
    await this.window.place(bounds)
    this.emit('bounds', bounds)
  }

  async setState(state: WindowState) {
    this.#state = state
    this.emit('state', state)
    if (state === 'minimized') this.#leave()
    else {
      this.#shownState = state
      const [display] = this.screens.all()
      const full = state === 'maximized' ? display!.workArea : display!.bounds
      const bounds = fills(state) ? full : this.#bounds
      if (bounds) this.emit('bounds', bounds)
    }
    await this.window.setState(state)
    if (this.#state === 'normal' && this.#bounds) await this.place(this.#bounds)
  }

  async show(focus: boolean) {
    if (focus) await this.focus()
  }

  async hide() {
    this.#leave()
  }

  async focus() {
    // A window manager shows a minimised window before it gives it the keyboard.
    if (this.#state === 'minimized') await this.setState(this.#shownState)
    const order = MemorySurface.#order
    const last = order.at(-1)
    if (last === this) return
    this.#forget()
    last?.emit('blur')
    order.push(this)
    this.emit('focus')
  }

  #forget() {
    const at = MemorySurface.#order.indexOf(this)
    if (at >= 0) MemorySurface.#order.splice(at, 1)
  }

  #leave() {
    const had = MemorySurface.#order.at(-1) === this
    this.#forget()
    if (!had) return
    this.emit('blur')
    MemorySurface.#order.at(-1)?.emit('focus')
  }

  gone() {
    this.#leave()
  }
}

/** On a screen the window manager has the last word; what it decides comes back as events. */
class ScreenSurface extends Emitter<SurfaceEvents> implements Surface {
  #state: WindowState = 'normal'
  /** What was asked of it meanwhile: the browser would show it at once. */
  #hidden: { state?: WindowState } | undefined = {}
  /** Wished for while it was not in its normal state, where alone it can have a place of its own. */
  #laterPlace: Bounds | undefined

  constructor(
    private readonly window: BrowserWindow,
    readonly native: NativeWindow,
  ) {
    super()
    native.on('bounds', bounds => this.emit('bounds', this.#inner(bounds)))
    native.on('state', state => {
      this.#state = state
      this.emit('state', state)
      this.emit('bounds', this.#inner(native.bounds))
      const place = this.#laterPlace
      if (state === 'normal' && place) void this.place(place)
    })
    native.on('focus', () => this.emit('focus'))
    native.on('blur', () => this.emit('blur'))
  }

  #inner(bounds: Bounds) {
    return fills(this.#state) ? bounds : inflate(bounds, -edge)
  }

  /** Asked of a window that is closing, the display answers with an error; nobody misses the answer then. */
  async #whileThere(run: () => Promise<void>) {
    await run().catch(error => {
      if (!/Bad (window|drawable)/.test(String(error))) throw error
    })
  }

  async place(bounds: Bounds) {
    const isNormal = this.#state === 'normal'
    this.#laterPlace = isNormal ? undefined : bounds
    if (isNormal) await this.#whileThere(() => this.native.setBounds(inflate(bounds, edge)))
  }

  async setState(state: WindowState) {
    if (this.#hidden) this.#hidden.state = state
    else await this.window.setState(state)
  }

  async show(focus: boolean) {
    const { state } = this.#hidden ?? {}
    this.#hidden = undefined
    await this.#whileThere(() => this.native.show({ focus }))
    if (state) await this.window.setState(state)
  }

  hide() {
    this.#hidden ??= {}
    return this.#whileThere(() => this.native.hide())
  }

  focus() {
    return this.#whileThere(() => this.native.focus())
  }

  gone() {}
}

/**
 * On a display that tells nothing of its windows: the browser itself is asked and tells. Where no other program may
 * touch them either, a hidden window is a minimised one.
 */
class BrowserSurface extends Emitter<SurfaceEvents> implements Surface {
  #state: WindowState = 'normal'
  #focused = false
  #hidden: boolean
  #laterPlace: Bounds | undefined
  /** Looks come one after the other, so that the last word is the newest. */
  #turn: Promise<unknown> = Promise.resolve()
  readonly #ends: (() => void)[]

  constructor(
    private readonly window: BrowserWindow,
    private readonly watch: WindowWatch,
    readonly native: QuietWindow | undefined,
  ) {
    super()
    this.#hidden = Boolean(native)
    this.#ends = [
      watch.on('placed', id => void (id === window.windowId && this.#look())),
      watch.on('focused', id => {
        const tell = () => this.#tellFocus(!this.#hidden && id === window.windowId)
        // Whoever hears of its focus finds its state up to date.
        void this.#look().then(tell)
      }),
    ]
  }

  #tellFocus(focused: boolean) {
    if (focused === this.#focused) return
    this.#focused = focused
    this.emit(focused ? 'focus' : 'blur')
  }

  #look() {
    const look = async () => {
      const { bounds, state } = await this.window.look()
      if (this.#hidden) return
      if (state !== this.#state) {
        this.#state = state
        this.emit('state', state)
      }
      if (state !== 'minimized') this.emit('bounds', fills(state) ? bounds : inflate(bounds, -edge))
      const place = this.#laterPlace
      if (state === 'normal' && place) void this.place(place)
    }
    // One that is closing has no place any more.
    return (this.#turn = this.#turn.then(look).catch(() => {}))
  }

  async place(bounds: Bounds) {
    const isNormal = !this.#hidden && this.#state === 'normal'
    this.#laterPlace = isNormal ? undefined : bounds
    if (!isNormal) return
    await this.window.place(bounds)
    await this.#look()
  }

  async setState(state: WindowState) {
    if (this.#hidden) return void (this.#state = state)
    await this.window.setState(state)
    await this.#look()
  }

  async show(focus: boolean) {
    if (this.#hidden) {
      this.#hidden = false
      await this.native?.show({ focus })
      const state = this.#state
      await this.window.setState(state === 'minimized' ? 'normal' : state)
      await this.#look()
    }
    if (focus) await this.focus()
  }

  async hide() {
    this.#hidden = true
    await (this.native ? this.native.hide() : this.window.setState('minimized'))
    this.#tellFocus(false)
  }

  async focus() {
    // One that has the keyboard already hears of no change.
    if (await this.watch.focus(this.window.windowId)) this.#tellFocus(true)
  }

  gone() {
    for (const end of this.#ends) end()
  }
}

export const tellsItself = (native: NativeWindow | QuietWindow): native is NativeWindow => 'on' in native

/** `native` is hidden already. `watch`: the browser's windows on a display that does not tell of them. */
export function createSurface(
  window: BrowserWindow,
  native: NativeWindow | QuietWindow | undefined,
  screens: Screens,
  watch: WindowWatch | undefined,
): Surface {
  if (native && tellsItself(native)) return new ScreenSurface(window, native)
  return watch ? new BrowserSurface(window, watch, native) : new MemorySurface(window, screens)
}
