import { clampSize, isSamePlace, isSameSize } from '#runtime/windows/bounds'
import type { Core } from '#runtime/core'
import type { EmbeddedPage } from '#runtime/pages/embeddedPage'
import { Emitter } from '#runtime/emitter'
import { OwnView, WindowPage } from '#runtime/pages/ownPages'
import type { BrowserSession } from '#runtime/requests/session'
import { type Surface, withEdge } from '#runtime/windows/surface'
import type {
  Bounds,
  MenuItem,
  Point,
  ViewOptions,
  Window,
  WindowEvents,
  WindowOptions,
  WindowState,
} from '#runtime/types'
import { WebPage } from '#runtime/pages/webPage'

type Changes = Parameters<Window['change']>[0]

const defaultSize = { width: 800, height: 600 }
/** How long nothing moves before a move or a resize counts as ended. */
const restAfter = 100

export class ShownWindow extends Emitter<WindowEvents> implements Window {
  readonly id: number
  readonly page: WindowPage
  readonly options: WindowOptions
  readonly views: EmbeddedPage[] = []
  bounds: Bounds
  normalBounds: Bounds
  state: WindowState = 'normal'
  shownState: WindowState = 'normal'
  visible = false
  focused = false
  closed = false
  opacity = 1
  lastFocus = 0
  #surface: Surface | undefined
  #unrest: { timer?: NodeJS.Timeout; moved: boolean; resized: boolean } = { moved: false, resized: false }

  constructor(
    private readonly core: Core,
    options: WindowOptions,
  ) {
    super()
    this.id = core.newId()
    this.options = { ...options }
    this.bounds = this.normalBounds = this.#firstBounds()
    this.page = new WindowPage(core, this, options.data)
    this.page.on('titled', () => this.#tellTitle())
  }

  get title() {
    return this.options.title ?? this.page.title
  }

  #firstBounds(): Bounds {
    const { x, y, width, height } = { ...defaultSize, ...this.options }
    const size = clampSize({ width, height }, this.options)
    return { ...this.#centred(size), ...(x === undefined ? {} : { x }), ...(y === undefined ? {} : { y }) }
  }

  #centred({ width, height }: { width: number; height: number }): Bounds {
    const { workArea } = this.core.desktop.screens.all()[0]!
    return {
      x: Math.round(workArea.x + Math.max(0, workArea.width - width) / 2),
      y: Math.round(workArea.y + Math.max(0, workArea.height - height) / 2),
      width,
      height,
    }
  }

  /** The browser has made it, hidden where there is a screen. */
  async appear(surface: Surface) {
    this.#surface = surface
    surface.on('bounds', bounds => this.#placed(bounds))
    surface.on('state', state => this.#stateChanged(state))
    surface.on('focus', () => this.#focusChanged(true))
    surface.on('blur', () => this.#focusChanged(false))
    this.change(this.options)
    if (this.options.frame) surface.native?.change({ frame: true })
    this.#tellTitle()
    await surface.place(this.normalBounds)
  }

  // What happens to it.

  #placed(bounds: Bounds) {
    const before = this.bounds
    this.bounds = bounds
    const moved = !isSamePlace(before, bounds)
    const resized = !isSameSize(before, bounds)
    if (moved) this.emit('move', bounds)
    if (resized) this.emit('resize', bounds)
    if (!moved && !resized) return
    const unrest = this.#unrest
    unrest.moved ||= moved
    unrest.resized ||= resized
    clearTimeout(unrest.timer)
    unrest.timer = setTimeout(() => {
      this.#unrest = { moved: false, resized: false }
      if (this.closed) return
      // Only now: the bounds of a maximised window are told before its state.
      if (this.state === 'normal') this.normalBounds = this.bounds
      if (unrest.moved) this.emit('moved', this.bounds)
      if (unrest.resized) this.emit('resized', this.bounds)
    }, restAfter)
  }

  #stateChanged(state: WindowState) {
    const before = this.state
    if (state === before) return
    this.state = state
    if (state !== 'minimized') this.shownState = state
    this.emit('state', state, before)
  }

  #focusChanged(focused: boolean) {
    if (focused === this.focused) return
    this.focused = focused
    if (focused) this.lastFocus = performance.now()
    this.emit(focused ? 'focus' : 'blur')
  }

  /** The user wants it closed; the browser waits for the answer. */
  mayClose() {
    let stays = this.options.closable === false
    if (!stays) this.emit('close', { prevent: () => void (stays = true) })
    return !stays
  }

  gone() {
    if (this.closed) return
    this.closed = true
    this.visible = false
    this.#surface?.gone()
    this.page.ended()
    this.emit('closed')
  }

  // What is asked of it.

  async show({ focus = true } = {}) {
    if (this.closed) return
    const wasVisible = this.visible
    this.visible = true
    await this.#surface?.show(focus)
    if (!wasVisible) this.emit('shown')
  }

  /** Where the desktop cannot hide it as it comes. */
  async stayHidden() {
    await this.#surface?.hide()
  }

  async hide() {
    if (!this.visible) return
    this.visible = false
    await this.#surface?.hide()
    this.emit('hidden')
  }

  async focus() {
    await this.restore()
    if (this.visible) await this.#surface?.focus()
  }

  async setState(state: WindowState) {
    if (!this.closed) await this.#surface?.setState(state)
  }

  async restore() {
    if (this.state === 'minimized') await this.setState(this.shownState)
  }

  async setBounds(bounds: Partial<Bounds>) {
    const now = this.normalBounds
    const { x = now.x, y = now.y, width = now.width, height = now.height } = bounds
    this.normalBounds = { x, y, ...clampSize({ width, height }, this.options) }
    if (!this.closed) await this.#surface?.place(this.normalBounds)
  }

  async center() {
    await this.setBounds(this.#centred(this.normalBounds))
  }

  setTitle(title: string) {
    this.options.title = title
    this.#tellTitle()
  }
  #tellTitle() {
    this.#surface?.native?.change({ title: this.title })
  }

  change(changes: Changes) {
    Object.assign(this.options, changes)
    const { minSize, maxSize, resizable, movable, minimizable, maximizable, closable } = changes
    const { taskbar, alwaysOnTop: level, parent, background } = changes
    const permissions = { resizable, movable, minimizable, maximizable, closable }
    const limits = { minSize: minSize && withEdge(minSize), maxSize: maxSize && withEdge(maxSize) }
    const told = {
      ...limits,
      ...permissions,
      taskbar,
      level,
      parent: (parent as ShownWindow | undefined)?.native,
    }
    const known = Object.entries(told).filter(([, value]) => value !== undefined)
    if (known.length) this.#surface?.native?.change(Object.fromEntries(known))
    if (background) this.page.setBackground(background)
  }

  get native() {
    return this.#surface?.native
  }

  setOpacity(opacity: number) {
    this.opacity = opacity
    this.native?.change({ opacity })
  }
  setAllWorkspaces(allWorkspaces: boolean) {
    this.native?.change({ allWorkspaces })
  }
  setEnabled(enabled: boolean) {
    this.native?.change({ enabled })
  }
  flash(attention: boolean) {
    this.native?.change({ attention: attention && !this.focused })
  }
  setProgress(fraction: number | undefined) {
    this.native?.change({ progress: fraction ?? null })
  }
  setContentProtection(contentProtection: boolean) {
    this.native?.change({ contentProtection })
  }

  async addView({ session, kind = 'web', url = '', data, userAgent, bounds, visible = true }: ViewOptions) {
    const view = session
      ? new WebPage(this.core, kind, session as BrowserSession, data, this.page)
      : new OwnView(this.core, this.page, data)
    if (userAgent) view.userAgent = userAgent
    view.setBounds(bounds ?? { x: 0, y: 0, width: this.bounds.width, height: this.bounds.height })
    view.setVisible(visible)
    this.keepView(view)
    await view.enter()
    // The shell hears of a failure by the view's own event.
    if (url) view.load(url).catch(() => {})
    return view
  }

  keepView(view: EmbeddedPage) {
    this.views.push(view)
    view.once('closed', () => this.forgetView(view))
  }
  forgetView(view: EmbeddedPage) {
    const at = this.views.indexOf(view)
    if (at >= 0) this.views.splice(at, 1)
  }

  /** The window's page was loaded anew, and its elements with it. */
  async restoreViews() {
    // Those that come meanwhile have their elements.
    const lost = [...this.views]
    for (const view of lost) if (!view.closed) await view.enterAgain().catch(() => view.ended())
  }

  async popUpMenu(items: readonly MenuItem[], at?: Point) {
    return (await this.page.askPage('popUpMenu', items, at ?? (await this.#pointer()))) as string | undefined
  }
  async #pointer() {
    const { x, y } = await this.core.desktop.screens.cursor()
    return { x: x - this.bounds.x, y: y - this.bounds.y }
  }

  close() {
    if (!this.closed && this.mayClose()) void this.destroy()
  }

  async destroy() {
    if (this.closed) return
    const closed = new Promise<void>(done => this.once('closed', done))
    this.core.browser.tellBrowser('Target.closeTarget', { targetId: this.page.frameId })
    await closed
  }
}
