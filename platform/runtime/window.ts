/*
 * Opens the client's own windows through the browser's protocol and keeps them in a map until they
 * are gone. `create` notes the address it waits for, then asks the browser for a window; the new
 * target comes in through `take`, which hands it to the oldest waiter for that address, and
 * `opened` prepares the page and puts the window in its place. A window joins the map after that
 * and leaves it with `closed`.
 */
import { emptyPage, openAppWindow } from '#runtime/browser/isolatedApp'
import type { Core } from '#runtime/core'
import { Emitter } from '#runtime/emitter'
import { Frames, syncPattern } from '#runtime/frames'
import { WindowPage } from '#runtime/page'
import { lineNames } from '#runtime/preload'
import { answerRequests } from '#runtime/requests'
import type { Target } from '#runtime/targets'
import type { Bounds, Window, WindowEvents, WindowOptions, Windows, WindowState } from '#runtime/types'

export class ShownWindow extends Emitter<WindowEvents> {
  readonly id: number
  readonly page: WindowPage
  bounds: Bounds = { x: 0, y: 0, width: 0, height: 0 }
  state: WindowState = 'normal'
  closed = false
  #windowId = 0

  constructor(
    private readonly core: Core,
    readonly options: WindowOptions,
  ) {
    super()
    this.id = core.newId()
    this.page = new WindowPage(core, this as unknown as Window, { data: options.data })
  }

  /** The browser has made it; its page still waits. */
  opened({ channel, info, run, gone }: Target) {
    const frames = new Frames(channel, this.core.messages)
    answerRequests(channel, frames)
    this.page.attach(frames, info.targetId)
    run(send => {
      send('Page.enable')
      send('Runtime.enable')
      send('Page.setBypassCSP', { enabled: true })
      send('Runtime.addBinding', { name: lineNames.send })
      // Holds only for documents made after it, so it must go out while the page still waits; one
      // already loaded would run without its preload.
      send('Page.addScriptToEvaluateOnNewDocument', {
        source: this.core.preloads.source({ id: this.page.id, kind: 'own', data: this.options.data }),
      })
      send('Fetch.enable', { patterns: [syncPattern] })
    })
    // The flag and the page are up to date before anybody hears `closed`.
    gone.then(() => {
      this.closed = true
      this.page.ended()
      this.emit('closed')
    })
    return this.place(info.targetId)
  }

  private async place(targetId: string) {
    const { windowId, bounds } = await this.core.browser.send('Browser.getWindowForTarget', { targetId })
    this.#windowId = windowId
    // Each missing member keeps what the browser chose: with only `width: 800` asked and a window
    // of 500 by 400 at 10, 10, it sends 10, 10, 800, 400. An `x` of 0 counts as given.
    const { x = bounds.left, y = bounds.top, width = bounds.width, height = bounds.height } = this.options
    await this.core.browser.send('Browser.setWindowBounds', {
      windowId: this.#windowId,
      bounds: { left: x, top: y, width, height },
    })
  }

  async destroy() {
    // Listens before it asks, so that a quick end is not missed.
    const closed = new Promise<void>(done => this.once('closed', done))
    this.core.browser.tellBrowser('Target.closeTarget', { targetId: this.page.frameId })
    await closed
  }
}

export class ShownWindows extends Emitter<{ created: [Window]; allClosed: [] }> {
  readonly #windows = new Map<number, ShownWindow>()
  /** Windows that the browser was asked for, by the address they begin with. */
  readonly #awaited = new Map<string, ((target: Target) => void)[]>()

  constructor(private readonly core: Core) {
    super()
  }

  async create(options: WindowOptions = {}): Promise<ShownWindow> {
    const window = new ShownWindow(this.core, options)
    const url = new URL(options.page ?? emptyPage, `${this.core.origin}/`).href
    const target = new Promise<Target>(done => {
      // Stands in the map before the browser is asked, or `take` would not know the target. The
      // key is the full address, as `take` compares it letter by letter; calls for the same
      // address queue up and are served in their order.
      this.#awaited.set(url, [...(this.#awaited.get(url) ?? []), done])
    })
    const asked = openAppWindow(this.core.browser, this.core.origin, url)
    await Promise.all([asked, target.then(made => window.opened(made))])
    this.#windows.set(window.id, window)
    window.once('closed', () => {
      this.#windows.delete(window.id)
      if (!this.#windows.size) this.emit('allClosed')
    })
    // `all` and `get` find the window from here on, but the caller and the listeners of `created`
    // wait for the page.
    await window.page.ready
    this.emit('created', window as unknown as Window)
    return window
  }

  /** False for a page that nobody asked for. */
  take(target: Target) {
    const awaited = this.#awaited.get(target.info.url)
    const next = awaited?.shift()
    if (!awaited?.length) this.#awaited.delete(target.info.url)
    next?.(target)
    return Boolean(next)
  }

  all = () => [...this.#windows.values()] as unknown as Window[]
  get = (id: number) => this.#windows.get(id) as unknown as Window | undefined
  get focused(): Window | undefined {
    return undefined
  }
  ofPage = (id: number) => this.core.pages.get(id)?.window
}

export const asWindows = (windows: ShownWindows) => windows as unknown as Windows
