import type { Channel } from '#runtime/browser/connection'
import type { ShownPage } from '#runtime/pages/page'
import type { Target } from '#runtime/pages/targets'

/** The browser's developer tools, in windows of their own. Without a screen only the events tell of them. */
export class DevTools {
  readonly #open = new Map<ShownPage, string>()

  constructor(
    private readonly browser: Channel,
    private readonly headless: boolean,
  ) {}

  /** True when the target is such a window. */
  take({ info, gone, run }: Target) {
    if (!info.url.startsWith('devtools:')) return false
    run(() => {})
    void gone.then(() => {
      for (const [page, targetId] of this.#open) if (targetId === info.targetId) this.#closed(page)
    })
    return true
  }

  #closed(page: ShownPage) {
    this.#open.delete(page)
    page.devToolsOpen = false
    if (!page.closed) page.emit('devTools', false)
  }

  async open(page: ShownPage) {
    if (page.devToolsOpen) return
    page.devToolsOpen = true
    page.emit('devTools', true)
    if (this.headless) return
    const { targetId } = await this.browser.send('Target.openDevTools', { targetId: page.targetId })
    this.#open.set(page, targetId)
  }

  close(page: ShownPage) {
    const targetId = this.#open.get(page)
    if (targetId) this.browser.tellBrowser('Target.closeTarget', { targetId })
    else if (page.devToolsOpen) this.#closed(page)
  }
}
