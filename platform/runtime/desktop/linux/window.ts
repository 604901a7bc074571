import { setTimeout as sleep } from 'node:timers/promises'
import type { XEvent } from 'x11'
import { type Permissions, type SizeLimits, withLimits, withPermissions } from '#runtime/desktop/linux/hints'
import type { XServer } from '#runtime/desktop/linux/xserver'
import { Emitter } from '#runtime/emitter'
import type { Bounds, NativeWindow, Size, StackLevel, WindowState } from '#runtime/types'

type Changes = Parameters<NativeWindow['change']>[0]
type StateAtom = Extract<keyof XServer['atoms'], `_NET_WM_STATE_${string}`>

interface Shape {
  Op: Record<string, number>
  Kind: Record<string, number>
  Mask(op: number, kind: number, window: number, x: number, y: number, bitmap: number): void
  Rectangles(op: number, kind: number, window: number, x: number, y: number, areas: number[][]): void
}

const iconic = 3
const everyDesktop = 0xffffffff
/** How long the window manager may take over a request. */
const patience = 500
/** Requests on behalf of the user are not held back as an intrusion. */
const fromUser = 2
const sides = ({ x, y, width, height }: Bounds) => [x, y, width, height]
const isSame = (one: readonly number[], other: readonly number[]) => one.join() === other.join()

/** A window of the browser. What was asked of it is said again whenever the window manager has forgotten it. */
export class LinuxWindow
  extends Emitter<{
    bounds: [Bounds]
    focus: []
    blur: []
    shown: []
    hidden: []
    state: [WindowState]
    gone: []
  }>
  implements NativeWindow
{
  bounds: Bounds = { x: 0, y: 0, width: 0, height: 0 }
  #state: WindowState = 'normal'
  #hidden = false
  /** Until it is hidden the first time: the browser lets it fill the screen when its last window does. */
  #isNew = true
  #focused = false
  #isVeiled = false
  /** States that outlast hiding, as the window manager drops them with the window. */
  readonly #states = new Set<StateAtom>()
  readonly #limits: SizeLimits = {}
  readonly #permissions: Permissions = {}
  /** Where it was told to lie since it was last brought up. */
  #wish: Bounds | undefined
  /** The window manager neither places it nor gives it the keyboard. */
  #isOnItsOwn = false
  /** Which window had the keyboard before this one took it by itself. */
  #focusBefore: number | undefined
  #title: string | undefined
  /** The size in pixels of a window that may not be resized: it is both limits. */
  #fixed: Size | undefined

  private constructor(
    private readonly x: XServer,
    readonly id: number,
  ) {
    super()
  }

  static async open(x: XServer, id: number) {
    const window = new LinuxWindow(x, id)
    x.on(id, event => window.#hear(event))
    x.select(id, 'StructureNotify', 'PropertyChange', 'FocusChange')
    await window.#readBounds()
    await window.#readState()
    window.#focused = (await window.#focusNow()) === id
    return window
  }

  async #focusNow() {
    return (await this.x.ask<{ focus: number }>(done => this.x.client.GetInputFocus(done))).focus
  }

  #hear(event: XEvent) {
    const { atoms } = this.x
    const ignore = () => {}
    switch (event.name) {
      case 'ConfigureNotify':
      case 'ReparentNotify':
        // On its way back from hiding it lies elsewhere for a moment.
        return void (this.#hidden || this.#readBounds().catch(ignore))
      case 'DestroyNotify':
        return this.emit('gone')
      case 'FocusIn':
      case 'FocusOut':
        return void this.#hearFocus(event).catch(ignore)
      case 'PropertyNotify':
        if (event.atom === atoms._NET_WM_STATE || event.atom === atoms.WM_STATE) {
          return void this.#readState().catch(ignore)
        }
        if (event.atom === atoms._NET_WM_NAME) return void this.#writeTitle().catch(ignore)
        if (event.atom === atoms.WM_NORMAL_HINTS) return void this.#writeLimits().catch(ignore)
        if (event.atom === atoms._MOTIF_WM_HINTS) return void this.#writePermissions().catch(ignore)
    }
  }

  /** Grabs, of a shortcut or a menu, take the focus for a moment without the user leaving the window. */
  async #hearFocus({ name, mode, detail }: XEvent) {
    const isGrab = mode === 1 || mode === 2
    const isPointer = detail !== undefined && detail >= 5
    const focused = name === 'FocusIn'
    if (isGrab || isPointer || focused === this.#focused) return
    this.#focused = focused
    // A window called from the taskbar has the focus and is on show: nobody is to hear the one without the other.
    if (focused) await this.#readState()
    if (focused === this.#focused) this.emit(focused ? 'focus' : 'blur')
  }

  async #readBounds() {
    this.#tellBounds(await this.#measure())
  }

  #tellBounds(bounds: Bounds) {
    const before = this.bounds
    this.bounds = bounds
    if (!isSame(sides(before), sides(bounds))) this.emit('bounds', bounds)
  }

  async #measure(): Promise<Bounds> {
    const { x, id } = this
    const [size, place] = await Promise.all([
      x.ask<{ width: number; height: number }>(done => x.client.GetGeometry(id, done as never)),
      x.ask<{ destX: number; destY: number }>(done => x.client.TranslateCoordinates(id, x.root, 0, 0, done)),
    ])
    return {
      x: Math.round(place.destX / x.scale),
      y: Math.round(place.destY / x.scale),
      width: Math.round(size.width / x.scale),
      height: Math.round(size.height / x.scale),
    }
  }

  async #readState() {
    if (this.#hidden) return
    const { x, id } = this
    const [states, [managed]] = await Promise.all([x.numbers(id, '_NET_WM_STATE'), x.numbers(id, 'WM_STATE')])
    const has = (name: StateAtom) => states.includes(x.atoms[name])
    const state: WindowState =
      managed === iconic
        ? 'minimized'
        : has('_NET_WM_STATE_FULLSCREEN')
          ? 'fullScreen'
          : has('_NET_WM_STATE_MAXIMIZED_HORZ') && has('_NET_WM_STATE_MAXIMIZED_VERT')
            ? 'maximized'
            : 'normal'
    if (this.#hidden || state === this.#state) return
    this.#state = state
    this.emit('state', state)
  }

  async isMapped() {
    const { x, id } = this
    const { mapState } = await x.ask<{ mapState: number }>(done =>
      x.client.GetWindowAttributes(id, done as never),
    )
    return mapState !== 0
  }

  async #until(test: () => Promise<boolean> | boolean) {
    for (const limit = Date.now() + patience; Date.now() < limit; await sleep(2)) if (await test()) return
  }

  /** What covers no area is not seen: the browser opens each window on the screen, also one that is to wait. */
  async veil() {
    const shape = await this.x.extension<Shape>('shape')
    this.#isVeiled = true
    shape.Rectangles(shape.Op.Set!, shape.Kind.Bounding!, this.id, 0, 0, [])
  }

  async #unveil() {
    if (!this.#isVeiled) return
    this.#isVeiled = false
    const shape = await this.x.extension<Shape>('shape')
    shape.Mask(shape.Op.Set!, shape.Kind.Bounding!, this.id, 0, 0, 0)
  }

  async hide() {
    const { x, id } = this
    if (this.#hidden) return
    this.#hidden = true
    if (this.#isNew) this.#state = 'normal'
    this.#isNew = false
    if (this.#isOnItsOwn && this.#focusBefore && (await this.#focusNow()) === id) {
      x.client.SetInputFocus(this.#focusBefore, 1)
    }
    x.client.UnmapWindow(id)
    // A minimised window is unmapped already: the message says that it is to go altogether.
    const unmapped = { name: 'UnmapNotify', event: x.root, wid: id, fromConfigure: false }
    x.client.SendEvent(x.root, 0, substructure, unmapped)
    // The window manager forgets the window's states last; until then it would forget those of the next showing.
    await this.#until(async () => !(await this.isMapped()) && !(await x.numbers(id, 'WM_STATE'))[0])
    await this.#unveil()
    this.emit('hidden')
  }

  async show({ focus }: { focus: boolean }) {
    const { x, id } = this
    if (!this.#hidden) {
      if (focus) await this.focus()
      return
    }
    const { bounds } = this
    this.#wish = undefined
    const states = new Set(this.#states)
    if (this.#state === 'fullScreen') states.add('_NET_WM_STATE_FULLSCREEN')
    if (this.#state === 'maximized') {
      states.add('_NET_WM_STATE_MAXIMIZED_HORZ').add('_NET_WM_STATE_MAXIMIZED_VERT')
    }
    const { atoms } = x
    const values = [...states].map(name => atoms[name])
    x.client.ChangeProperty(0, id, atoms._NET_WM_STATE, atoms.ATOM, 32, values)
    // Time 0 says that no deed of the user opened the window, so that it gets no focus.
    if (focus) x.client.DeleteProperty(id, atoms._NET_WM_USER_TIME)
    else x.client.ChangeProperty(0, id, atoms._NET_WM_USER_TIME, atoms.CARDINAL, 32, [0])
    x.client.MapWindow(id)
    await this.#until(() => this.isMapped())
    // The window manager may have put it anywhere; somebody else may have placed it meanwhile.
    if (this.#state === 'normal') await this.setBounds(this.#wish ?? bounds)
    else await this.#readBounds()
    this.#hidden = false
    if (focus) await this.focus()
    await this.#readState()
    this.emit('shown')
  }

  async focus() {
    const { x, id } = this
    if (!this.#isOnItsOwn && (await this.#isManaged())) {
      return this.#tell('_NET_ACTIVE_WINDOW', [fromUser, 0, 0])
    }
    const focus = await this.#focusNow()
    if (focus !== id) this.#focusBefore = focus
    x.client.RaiseWindow(id)
    x.client.SetInputFocus(id, 1)
  }

  async #isManaged() {
    return (await this.x.numbers(this.x.root, '_NET_SUPPORTING_WM_CHECK')).length > 0
  }

  async setBounds(bounds: Bounds) {
    const { x, id } = this
    this.#wish = bounds
    const { scale } = x
    const pixels = {
      x: Math.round(bounds.x * scale),
      y: Math.round(bounds.y * scale),
      width: Math.max(1, Math.round(bounds.width * scale)),
      height: Math.max(1, Math.round(bounds.height * scale)),
    }
    if (this.#fixed) {
      this.#fixed = pixels
      await this.#writeLimits()
    }
    await x.ask<void>(done => x.client.ConfigureWindow(id, pixels, done))
    let found = bounds
    await this.#until(async () => {
      found = await this.#measure()
      return isSame(sides(found), sides(bounds))
    })
    this.#tellBounds(found)
  }

  change(options: Changes) {
    const { x, id } = this
    const { atoms, client } = x
    const { frame, resizable, movable, minimizable, maximizable, closable } = options
    const { title, level, taskbar, allWorkspaces, opacity, parent, attention, progress } = options
    const permissions = { frame, resizable, movable, minimizable, maximizable, closable }
    const told = Object.entries(permissions).filter(([, value]) => value !== undefined)
    if (told.length) {
      Object.assign(this.#permissions, Object.fromEntries(told))
      void this.#writePermissions().catch(() => {})
    }
    if (resizable !== undefined) this.#fixed = resizable ? undefined : this.#toPixels(this.bounds)
    if (options.minSize !== undefined) this.#limits.min = options.minSize
    if (options.maxSize !== undefined) this.#limits.max = options.maxSize
    if (options.minSize !== undefined || options.maxSize !== undefined || resizable !== undefined) {
      void this.#writeLimits().catch(() => {})
    }
    if (title !== undefined) {
      this.#title = title
      void this.#writeTitle().catch(() => {})
    }
    if (level !== undefined) this.#setLevel(level)
    if (taskbar !== undefined) {
      this.#setState(!taskbar, '_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER')
    }
    if (allWorkspaces !== undefined) {
      this.#setState(allWorkspaces, '_NET_WM_STATE_STICKY')
      if (allWorkspaces) this.#tell('_NET_WM_DESKTOP', [everyDesktop, fromUser])
    }
    if (attention !== undefined) this.#setState(attention, '_NET_WM_STATE_DEMANDS_ATTENTION')
    if (options.enabled !== undefined) void this.#takeInput(options.enabled).catch(() => {})
    if (opacity !== undefined) {
      const value = Math.round(Math.min(1, Math.max(0, opacity)) * 0xffffffff)
      client.ChangeProperty(0, id, atoms._NET_WM_WINDOW_OPACITY, atoms.CARDINAL, 32, [value])
    }
    if (parent === null) client.DeleteProperty(id, atoms.WM_TRANSIENT_FOR)
    else if (parent instanceof LinuxWindow) {
      client.ChangeProperty(0, id, atoms.WM_TRANSIENT_FOR, atoms.WINDOW, 32, [parent.id])
    }
    if (progress === null) client.DeleteProperty(id, atoms._NET_WM_XAPP_PROGRESS)
    else if (progress !== undefined) {
      const percent = Math.round(Math.min(1, Math.max(0, progress)) * 100)
      client.ChangeProperty(0, id, atoms._NET_WM_XAPP_PROGRESS, atoms.CARDINAL, 32, [percent])
    }
  }

  /**
   * Above everything, panels too, lies only what the window manager does not know. It learns of the change when the
   * window is shown the next time.
   */
  #setLevel(level: StackLevel) {
    this.#setState(level !== 'normal', '_NET_WM_STATE_ABOVE')
    const overrideRedirect = level === 'screenSaver'
    if (overrideRedirect === this.#isOnItsOwn) return
    this.#isOnItsOwn = overrideRedirect
    this.x.client.ChangeWindowAttributes(this.id, { overrideRedirect: Number(overrideRedirect) })
  }

  /** Without an area for input, clicks fall through to what lies below. */
  async #takeInput(on: boolean) {
    const { x, id } = this
    const shape = await x.extension<Shape>('shape')
    if (on) shape.Mask(shape.Op.Set!, shape.Kind.Input!, id, 0, 0, 0)
    else shape.Rectangles(shape.Op.Set!, shape.Kind.Input!, id, 0, 0, [])
  }

  #tell(message: keyof XServer['atoms'], data: number[]) {
    const { client, root, atoms } = this.x
    client.SendClientMessage(root, this.id, atoms[message], 32, data)
  }

  #setState(on: boolean, ...names: [StateAtom, StateAtom?]) {
    for (const name of names) {
      if (!name) continue
      if (on) this.#states.add(name)
      else this.#states.delete(name)
    }
    if (this.#hidden) return
    const [first, second] = names
    const { atoms } = this.x
    this.#tell('_NET_WM_STATE', [on ? 1 : 0, atoms[first], second ? atoms[second] : 0, fromUser])
  }

  #toPixels({ width, height }: Size): Size {
    const { scale } = this.x
    return { width: Math.round(width * scale), height: Math.round(height * scale) }
  }

  /** The browser writes that of the document whenever it changes. */
  async #writeTitle() {
    const { x, id } = this
    const title = this.#title
    if (title === undefined || (await x.property(id, '_NET_WM_NAME')).toString() === title) return
    const { atoms, client } = x
    client.ChangeProperty(0, id, atoms._NET_WM_NAME, atoms.UTF8_STRING, 8, Buffer.from(title))
  }

  async #writeLimits() {
    const { x, id } = this
    const { min, max } = this.#limits
    // Limits of a window that may be resized again go, unless it has some of its own.
    const none = this.#permissions.resizable === true ? null : undefined
    const limits = {
      min: this.#fixed ?? (min && this.#toPixels(min)) ?? none,
      max: this.#fixed ?? (max && this.#toPixels(max)) ?? none,
    }
    if (limits.min === undefined && limits.max === undefined) return
    const before = await x.numbers(id, 'WM_NORMAL_HINTS')
    const wanted = withLimits(before, limits)
    if (isSame(before, wanted)) return
    const { atoms, client } = x
    client.ChangeProperty(0, id, atoms.WM_NORMAL_HINTS, atoms.WM_SIZE_HINTS, 32, wanted)
  }

  async #writePermissions() {
    const { x, id } = this
    if (!Object.keys(this.#permissions).length) return
    const before = await x.numbers(id, '_MOTIF_WM_HINTS')
    const wanted = withPermissions(before, this.#permissions)
    if (isSame(before, wanted)) return
    x.client.ChangeProperty(0, id, x.atoms._MOTIF_WM_HINTS, x.atoms._MOTIF_WM_HINTS, 32, wanted)
  }
}

/** SubstructureNotify and SubstructureRedirect: what window managers listen to. */
const substructure = 0x80000 | 0x100000
