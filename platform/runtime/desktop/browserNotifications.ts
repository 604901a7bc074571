/*
 * Shows notices through the notification API of a browser, by handing code as text to a helper.
 * `connect` has to come before `show`, or the notice tells `failed`. `show` gives back its notice
 * at once, while the browser still works on it; clicks and closings return as messages whose id
 * leads through the map of open notices to the right object.
 */
import { Emitter } from '#runtime/emitter'
import type { Helper } from '#runtime/browser/helper'
import type { Notice, Notifications } from '#runtime/types'

type What = 'click' | 'closed'
class BrowserNotice extends Emitter<{ click: []; closed: []; failed: [Error] }> implements Notice {
  constructor(readonly close: () => void) {
    super()
  }
}

/** The browser refuses a notice without a picture. */
const emptyPicture =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

const listen = `() => {
  const tell = (what, id) => tellShell(JSON.stringify({ about: 'notice', data: { what, id } }))
  chrome.notifications.onClicked.addListener(id => {
    tell('click', id)
    chrome.notifications.clear(id)
  })
  chrome.notifications.onClosed.addListener(id => tell('closed', id))
}`
const create = `(id, options) => chrome.notifications.create(id, { type: 'basic', ...options })`

/** Where the system shows notices of known programs alone, the browser is one. */
export class BrowserNotifications implements Notifications {
  readonly #open = new Map<string, BrowserNotice>()
  #helper: Pick<Helper, 'call' | 'told'> | undefined
  #listening: Promise<unknown> | undefined
  #lastId = 0

  connect(helper: Pick<Helper, 'call' | 'told'>) {
    this.#helper = helper
    helper.told.on('notice', data => {
      const { what, id } = data as { what: What; id: string }
      const notice = this.#open.get(id)
      // The notice was looked up before its entry goes, so it still hears of its own end. Ids
      // without an entry are passed over.
      if (what === 'closed') this.#open.delete(id)
      notice?.emit(what)
    })
  }

  show({ title, body, icon, silent = false }: Parameters<Notifications['show']>[0]) {
    const id = String(++this.#lastId)
    const picture = icon ? Buffer.from(icon).toString('base64') : emptyPicture
    const options = { title, message: body, silent, iconUrl: `data:image/png;base64,${picture}` }
    const shown = this.#show(id, options)
    const notice = new BrowserNotice(() => {
      // `delete` is true only for whoever removes the entry, so `closed` is told once, whether
      // this call or the browser's message comes first.
      const end = () => void (this.#open.delete(id) && notice.emit('closed'))
      // One that is still on its way would stay.
      shown.then(() => this.#helper?.call('id => chrome.notifications.clear(id)', id)).then(end, end)
    })
    this.#open.set(id, notice)
    shown.catch((error: Error) => {
      if (this.#open.delete(id)) notice.emit('failed', error)
    })
    return notice
  }

  /**
   * Being async, it turns a missing helper into a rejection, which reaches the caller as `failed`
   * after `show` has returned.
   */
  async #show(id: string, options: object) {
    const helper = this.#helper
    if (!helper) throw new Error('the browser is not there yet')
    // Notices shown at the same time share one promise: listening twice would tell each click
    // twice.
    this.#listening ??= helper.call(listen)
    await this.#listening
    await helper.call(create, id, options)
  }
}
