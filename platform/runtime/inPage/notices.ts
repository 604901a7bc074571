/*
 * Puts a class of its own in the place of the page's Notification and hands each notice to a desk,
 * which passes it on over the port. A notice enters a shared map when it is made and leaves it
 * when it closes or fails; what the desk reports is led to the notice by its id through that map.
 * The permission is one shared variable, read by the class and by the replaced permission query
 * alike.
 */
import { readBeginning } from '#constant/readBeginning'
import type { NoticeContent } from '#runtime/messages/messageForm'
import type { Port } from '#runtime/inPage/port'

const iconSize = 96
/** Bytes. */
const largestIcon = 10_000_000

/** As a PNG, whatever it was. Nothing for one that the page may not read. */
async function readIcon(url: string) {
  try {
    const { body } = await fetch(url, { headers: { Accept: 'image/*' } })
    const bitmap = await createImageBitmap(new Blob([await readBeginning(body, largestIcon)]))
    // Pictures are made smaller, never larger: 192 × 48 gives a scale of 0.5 and a canvas of 96 ×
    // 24. Rounding up keeps thin ones from vanishing, as 192 × 1 becomes 96 × 1 and not a canvas
    // without height.
    const scale = Math.min(1, iconSize / Math.max(bitmap.width, bitmap.height))
    const canvas = new OffscreenCanvas(Math.ceil(bitmap.width * scale), Math.ceil(bitmap.height * scale))
    canvas.getContext('2d')!.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
    return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
  } catch {
    // A picture that cannot be decoded ends here too, and the notice is shown without one.
    return undefined
  }
}

type Happening = 'show' | 'click' | 'close' | 'error'

/** What becomes of notices is up to the shell. */
export interface NoticeDesk {
  mayNotify(): Promise<boolean>
  show(id: string, content: NoticeContent): void
  end(id: string): void
  follow(listener: (id: string, what: Happening) => void): void
}

export const noticeDesk = (port: Port): NoticeDesk => ({
  mayNotify: () => port.invoke('runtime:mayNotify') as Promise<boolean>,
  show: (id, content) => port.send('runtime:notify', id, content),
  end: id => port.send('runtime:endNotice', id),
  follow: listener => void port.on('runtime:notice', listener as (...args: unknown[]) => void),
})

/**
 * The browser refuses notices to web pages that others hold, without asking the shell. These are the desktop's own,
 * behind the interface that page code knows. The shell allows them, and has the last word with each.
 */
export function replaceNotices(desk: NoticeDesk) {
  // Holds the notices that may still have events. One that has left the map stays silent for good.
  const open = new Map<string, DesktopNotice>()
  let permission: NotificationPermission = 'granted'

  class DesktopNotice extends EventTarget {
    static readonly maxActions = 0
    static get permission() {
      return permission
    }
    static async requestPermission(answer?: (permission: NotificationPermission) => void) {
      permission = (await desk.mayNotify()) ? 'granted' : 'denied'
      answer?.(permission)
      return permission
    }

    readonly #id = crypto.randomUUID()
    onclick: ((event: Event) => void) | null = null
    onclose: ((event: Event) => void) | null = null
    onerror: ((event: Event) => void) | null = null
    onshow: ((event: Event) => void) | null = null
    readonly title: string
    readonly body: string
    readonly icon: string
    readonly tag: string
    readonly data: unknown
    readonly silent: boolean

    constructor(title: string, options: NotificationOptions = {}) {
      super()
      this.title = String(title)
      const { body = '', icon = '', tag = '', data = null, silent } = options
      this.body = String(body)
      // Made absolute against the page's base address; an empty icon stays empty and is not
      // fetched.
      this.icon = icon && new URL(icon, document.baseURI).href
      this.tag = tag
      this.data = data
      this.silent = Boolean(silent)
      // Comes last, because it reads the fields above before its first wait.
      void this.#show()
    }

    async #show() {
      // A newer notice of the same matter takes the place of the older one.
      for (const other of open.values()) if (this.tag && other.tag === this.tag) other.close()
      // After the loop, or the notice would find its own tag and close itself. Before the icon is
      // read, so that a close in the meantime takes it out again and the check below keeps it from
      // being shown.
      open.set(this.#id, this)
      const { title, body, silent } = this
      const icon = this.icon ? await readIcon(this.icon) : undefined
      if (open.has(this.#id)) desk.show(this.#id, { title, body, silent, icon })
    }

    /**
     * The event is raised at once, without waiting for the desk. If the desk reports the close as
     * well, the notice has left the map and no second event follows.
     */
    close() {
      desk.end(this.#id)
      this.happened('close')
    }

    happened(what: Happening) {
      if (!open.has(this.#id)) return
      // Removed before the listeners run: one that calls close() again would otherwise go round
      // without end.
      if (what === 'close' || what === 'error') open.delete(this.#id)
      const event = new Event(what, { cancelable: what === 'click' })
      this.dispatchEvent(event)
      this[`on${what}`]?.(event)
    }
  }

  desk.follow((id, what) => open.get(id)?.happened(what))
  // plain addresses have neither workers nor permissions
  if ('ServiceWorkerRegistration' in globalThis) {
    // Settles without waiting for the notice to be shown, and gives the caller no notice to hold.
    ServiceWorkerRegistration.prototype.showNotification = async (title, options) =>
      void new DesktopNotice(title, options)
  }
  if ('Permissions' in globalThis) {
    const { query } = Permissions.prototype
    Permissions.prototype.query = async function (asked) {
      const status = await Reflect.apply(query, this, [asked])
      // Read anew at each look, so a status that the page has kept follows later answers to
      // requestPermission. It hides the browser's own state on this one object.
      const state = { get: () => (permission === 'default' ? 'prompt' : permission) }
      return asked.name === 'notifications' ? Object.defineProperty(status, 'state', state) : status
    }
  }
  Object.defineProperty(DesktopNotice, 'name', { value: 'Notification' })
  Object.defineProperty(globalThis, 'Notification', {
    value: DesktopNotice,
    configurable: true,
    writable: true,
  })
}
