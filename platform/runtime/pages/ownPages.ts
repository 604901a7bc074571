import { setTimeout as sleep } from 'node:timers/promises'
import type { Channel } from '#runtime/browser/connection'
import { guardContent } from '#runtime/requests/contentRules'
import type { Core } from '#runtime/core'
import { EmbeddedPage } from '#runtime/pages/embeddedPage'
import { ShownPage } from '#runtime/pages/page'
import type { Frame } from '#runtime/pages/frames'
import type { LoadOptions } from '#runtime/types'
import type { ShownWindow } from '#runtime/windows/window'

/** An own page by its name or its whole address. Nothing else is shown as one. */
function ownAddress({ origin }: Core, url: string) {
  const { href } = new URL(url, `${origin}/`)
  if (!href.startsWith(`${origin}/`)) throw new Error(`${url} is no page of the client`)
  return href
}

/** A document that has gone needs no rules. */
const whenGone = () => {}

/** The own page of a window. */
export class WindowPage extends ShownPage {
  readonly host = undefined
  #documents = 0

  constructor(
    core: Core,
    readonly window: ShownWindow,
    data: unknown,
  ) {
    super(core, 'own', core.session(), data)
  }

  mayTalk(origin: string) {
    return origin === this.core.origin
  }
  protected override addressOf(url: string) {
    return ownAddress(this.core, url)
  }

  override prepare(send: Channel['tellBrowser']) {
    // The browser's strict rules for installed apps would keep the page from its services. First: a document that
    // arrives before this keeps them.
    send('Page.setBypassCSP', { enabled: true })
    send('Page.enable')
    void this.#expectDocument().catch(() => {})
    super.prepare(send)
    if (this.window.options.background) this.setBackground(this.window.options.background)
  }

  /** On a busy machine the first document may be there before the browser tells of the page: it is loaded again. */
  #isTooEarly = false
  async #expectDocument() {
    const { frameTree } = await this.channel.send('Page.getFrameTree')
    if (this.url || !frameTree.frame.url.startsWith(`${this.core.origin}/`)) return
    this.#isTooEarly = true
    this.channel.tellBrowser('Page.reload', {})
  }

  override lineOpened() {
    if (this.#isTooEarly) return
    super.lineOpened()
    guardContent(this).catch(whenGone)
    // A page that nobody has touched is closed without asking it, and so without asking the shell.
    this.channel.tellBrowser('Runtime.evaluate', { expression: '0', userGesture: true })
    if (this.#documents++) void this.window.restoreViews()
  }

  /** The keyboard was with the process that has ended, and would wait for a click. */
  override navigated(frame: Frame) {
    const isBack = this.crashed
    this.#isTooEarly = false
    super.navigated(frame)
    if (isBack && this.window.focused) this.channel.tellBrowser('Page.bringToFront')
  }

  /** The shell takes the page elsewhere. On a busy machine the browser asks late whether it may be left. */
  #isDeparting = false
  protected override mayLeave() {
    return this.#isDeparting || this.window.mayClose()
  }
  /** Otherwise the page would take it for the closing of its window. */
  async #depart() {
    await this.undisturbed
    this.#isDeparting = true
    await this.askPage('depart').catch(() => {})
  }
  override stoppedLoading() {
    this.#isDeparting = false
    super.stoppedLoading()
  }

  override async load(url: string, options?: LoadOptions) {
    await this.#depart()
    await super.load(url, options)
  }

  reload({ ignoreCache = false } = {}) {
    void this.#depart().then(() => this.channel.tellBrowser('Page.reload', { ignoreCache }))
  }
  /** '#rrggbb': seen before the page has drawn anything. */
  setBackground(color: string) {
    const [r, g, b] = (/^#(..)(..)(..)/.exec(color)?.slice(1) ?? []).map(part => Number.parseInt(part, 16))
    if (r === undefined || g === undefined || b === undefined || !this.isAttached) return
    this.channel.tellBrowser('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b, a: 1 } })
  }

  stop() {
    this.channel.tellBrowser('Page.stopLoading')
  }
  back() {
    this.tellPage('back')
  }
  forward() {
    this.tellPage('forward')
  }
  focus() {
    void this.window.focus()
  }
  print() {
    if (!this.core.headless) this.tellPage('print')
  }
  download(url: string, referrer?: string) {
    this.core.downloads.start(this, url, referrer)
  }
  close() {
    void this.window.destroy()
  }
}

/** A page of the client over a window's own, in a frame: it may be transparent, and shares the process. */
export class OwnView extends EmbeddedPage {
  constructor(core: Core, holder: ShownPage, data: unknown) {
    super(core, 'own', core.session(), data, holder)
  }

  mayTalk(origin: string) {
    return origin === this.core.origin
  }

  async enter() {
    const { token, holder } = this
    await holder.askPage('addOwnView', token, this.place)
    const frames = holder.heldFrames
    const { frameTree } = await frames.channel.send('Page.getFrameTree')
    const child = frameTree.childFrames?.find(({ frame }) => frame.name === token)
    if (!child) throw new Error('the view has no frame')
    this.attach(frames, child.frame.id)
  }

  override async load(url: string, _options: LoadOptions = {}) {
    const address = ownAddress(this.core, url)
    const loaded = this.whenLoaded()
    await this.holder.askPage('loadOwnView', this.token, address, this.start)
    await loaded
  }

  override get targetId() {
    return this.holder.targetId
  }

  /** The browser knows the steps of the whole window. */
  protected override async followHistory() {
    for (let tries = 0; tries < 100 && !this.closed; tries++, await sleep(20)) {
      // A new document cannot answer yet.
      const steps = await this.askPage('steps').catch(() => undefined)
      if (steps) return void Object.assign(this, steps)
    }
  }

  override lineOpened() {
    super.lineOpened()
    guardContent(this).catch(whenGone)
  }

  /** Its frame carries the data. */
  override async installPreload(_isFirst?: boolean) {}

  reload() {
    this.tellPage('reload')
  }
  stop() {
    this.tellPage('stop')
  }
  back() {
    this.tellPage('back')
  }
  forward() {
    this.tellPage('forward')
  }
  focus() {
    this.tellPage('focus')
  }
  print() {
    if (!this.core.headless) this.tellPage('print')
  }
  download(url: string, referrer?: string) {
    this.core.downloads.start(this, url, referrer)
  }

  /** Its part of the window's picture. */
  override capture(area = { x: 0, y: 0, width: this.bounds.width, height: this.bounds.height }) {
    const { x, y } = this.bounds
    return this.holder.capture({ ...area, x: x + area.x, y: y + area.y })
  }
}
