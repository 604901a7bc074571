import { randomUUID } from 'node:crypto'
import type { Core } from '#runtime/core'
import type { ViewPlace } from '#runtime/messages/messageForm'
import { ShownPage } from '#runtime/pages/page'
import type { BrowserSession } from '#runtime/requests/session'
import type { Bounds, Page, PageKind, View, Window } from '#runtime/types'
import type { ShownWindow } from '#runtime/windows/window'

let topLevel = 0

/** A page among the elements of another one: a view over a window, or a web view that a page has made. */
export abstract class EmbeddedPage extends ShownPage implements View {
  /** What its element is known by inside the host. */
  token: string = randomUUID()
  protected holder: ShownPage
  protected readonly place: ViewPlace = {
    bounds: { x: 0, y: 0, width: 0, height: 0 },
    visible: true,
    level: ++topLevel,
  }
  #leaveHolder = () => {}

  constructor(core: Core, kind: PageKind, session: BrowserSession, data: unknown, holder: ShownPage) {
    super(core, kind, session, data)
    this.holder = holder
    this.#stayWith(holder)
  }

  /** Makes the element in the host page. It is empty until something is loaded. */
  abstract enter(): Promise<void>

  /** Its element is gone, because the host was loaded anew or is another one now. */
  async enterAgain() {
    const { url } = this
    this.token = randomUUID()
    await this.enter()
    if (url) this.load(url).catch(() => {})
  }

  #stayWith(holder: ShownPage) {
    this.#leaveHolder()
    this.holder = holder
    this.#leaveHolder = holder.once('closed', () => this.ended())
  }

  get host(): Page {
    return this.holder
  }
  get window(): Window | undefined {
    return this.holder.window
  }
  get bounds(): Bounds {
    return this.place.bounds
  }
  get visible() {
    return this.place.visible
  }

  #change(place: Partial<ViewPlace>) {
    Object.assign(this.place, place)
    this.holder.tellPage('placeView', this.token, this.place)
  }
  setBounds(bounds: Bounds, stretch: { width?: boolean; height?: boolean } = {}) {
    const { width, height } = this.window?.bounds ?? bounds
    this.#change({
      bounds,
      right: stretch.width ? width - bounds.x - bounds.width : undefined,
      bottom: stretch.height ? height - bounds.y - bounds.height : undefined,
    })
  }
  setVisible(visible: boolean) {
    this.#change({ visible })
  }
  toTop() {
    this.#change({ level: ++topLevel })
  }

  async moveTo(window: Window) {
    const from = this.window as ShownWindow | undefined
    const to = window as ShownWindow
    if (from === to) return
    this.#removeElement()
    from?.forgetView(this)
    this.#stayWith(to.page)
    to.keepView(this)
    await this.enterAgain()
  }

  #removeElement() {
    this.holder.tellPage('removeView', this.token)
  }

  override close() {
    if (this.closed) return
    this.#removeElement()
    this.ended()
  }

  override ended() {
    this.#leaveHolder()
    super.ended()
  }
}
