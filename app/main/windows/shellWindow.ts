import { BrowserMode, BrowserType, kindRecord, type WindowKind } from '#constant/browserKinds'
import type { Bounds } from '#constant/records'
import type { BoundsMemory } from '#main/windows/rememberedBounds'
import type { BrelView, BrelWindow } from '#main/types'
import type { Page, Window } from '#runtime/types'

/** A window of the client with its kind. */
export class ShellWindow implements BrelWindow {
  readonly browserType: number
  readonly browserMode: number
  readonly metaData: Record<string, unknown> = {}
  /** The page that it shows: its own, or a web page that fills it. */
  webContents: Page
  lastFocusedTime = performance.now()
  onWillDownload: BrelWindow['onWillDownload']

  constructor(
    readonly kind: WindowKind,
    readonly nativeWindow: Window,
    readonly options: BrelWindow['options'],
    private readonly memory: BoundsMemory,
    /** Widgets and notices come up without taking the keyboard. */
    private readonly focusesWhenShown: boolean,
  ) {
    this.browserType = BrowserType[kind] | BrowserType.BrelWindow
    this.webContents = nativeWindow.page
    this.browserMode = kindRecord(this.browserType)?.modes ?? 0
    nativeWindow.on('focus', () => (this.lastFocusedTime = performance.now()))
  }

  get id() {
    return this.nativeWindow.id
  }
  get bzid() {
    return this.options.bzid
  }
  get staysAfterClosing() {
    return (this.browserMode & BrowserMode.Permenent) !== 0
  }

  async show() {
    if (!this.nativeWindow.visible) await this.memory.comeWithinReach()
    await this.nativeWindow.show({ focus: this.focusesWhenShown })
  }
  hide() {
    return this.nativeWindow.hide()
  }
  focus() {
    return this.nativeWindow.focus()
  }
  close() {
    if (this.staysAfterClosing) void this.hide()
    else this.nativeWindow.close()
  }
  isDestroyed() {
    return this.nativeWindow.closed
  }
  getBounds(): Bounds {
    return this.nativeWindow.bounds
  }

  async addBrelView(view: BrelView, bounds: Partial<Bounds>) {
    if (view.nativeView.window !== this.nativeWindow) await view.nativeView.moveTo(this.nativeWindow)
    const { width, height } = this.nativeWindow.bounds
    view.place({ x: 0, y: 0, width, height, ...bounds })
    view.nativeView.setVisible(true)
    view.nativeView.toTop()
  }
  removeBrelView(view: BrelView) {
    if (view.nativeView.window === this.nativeWindow) view.nativeView.setVisible(false)
  }
  getBrowserViews() {
    return this.nativeWindow.views
  }

  handleSaveBounds() {
    this.memory.save()
  }
  async rememberBounds(on: boolean) {
    if (on) return this.memory.begin()
    this.memory.end()
    return false
  }
  /** To its place of the last time, which it does not remember anew yet. */
  restoreBounds = () => this.memory.restore()
}
