/*
 * Shows notices through the notification service on the session bus and turns that service's
 * signals into events. The first notice starts one shared listener, whose promise later ones
 * reuse. A notice is handed back at once, while its number arrives later; from then on a map leads
 * from the number to the notice, so that signals find it. The closing signal ends the notice and
 * takes it out of the map.
 */
import { Emitter } from '#runtime/emitter'
import { type Bus, type Service, Variant } from '#runtime/desktop/linux/bus'
import { decodePng } from '#runtime/desktop/picture'
import type { Notice, Notifications } from '#runtime/types'

const service: Service = {
  name: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  face: 'org.freedesktop.Notifications',
}

class LinuxNotice extends Emitter<{ click: []; closed: []; failed: [Error] }> implements Notice {
  #closed = false
  constructor(
    private readonly id: Promise<number>,
    private readonly bus: Promise<Bus>,
  ) {
    super()
  }
  end() {
    // A failed close and the server's signal can both lead here, but closed is told once.
    if (this.#closed) return
    this.#closed = true
    this.emit('closed')
  }
  close() {
    // When it never came up, there is nothing to take away.
    Promise.all([this.bus, this.id])
      .then(([bus, id]) => bus.call(service, 'CloseNotification', ['u', id]))
      .catch(() => this.end())
  }
}

/** A click on the notice. Some desktops show a button for it, with this label. */
const clickAction = ['default', '打开']

/** Servers show the text as markup when they can, so what comes from outside is made plain. */
const plain = (text: string) =>
  text.replace(/[&<>]/g, sign => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[sign]!)

async function pictureHint(icon: Uint8Array) {
  const { width, height, pixels } = await decodePng(icon)
  // A row takes width * 4 bytes, four channels of 8 bits without padding: a picture 48 wide has
  // rows of 192 bytes.
  return new Variant('(iiibiiay)', [width, height, width * 4, true, 8, 4, Buffer.from(pixels)])
}

export function createNotifications(session: () => Promise<Bus>): Notifications {
  const open = new Map<number, LinuxNotice>()
  let listening: Promise<Bus> | undefined

  const listen = async () => {
    const bus = await session()
    // Numbers that are not in the map are passed over.
    bus.listen(service.face, 'ActionInvoked', ([id]) => open.get(id as number)?.emit('click'))
    bus.listen(service.face, 'NotificationClosed', ([id]) => {
      open.get(id as number)?.end()
      open.delete(id as number)
    })
    return bus
  }
  const hasMarkup = async (bus: Bus) => {
    const [abilities] = await bus.call(service, 'GetCapabilities')
    return (abilities as string[]).includes('body-markup')
  }

  return {
    show({ title, body, icon, silent }) {
      // A failed start empties the slot, so that the next notice tries again instead of meeting
      // the same rejection.
      listening ??= listen().catch(error => {
        listening = undefined
        throw error
      })
      const bus = listening
      const id = bus.then(async found => {
        // Only for a server that reads markup; any other would show & as &amp;.
        const text = (await hasMarkup(found)) ? plain(body) : body
        const hints: Record<string, InstanceType<typeof Variant>> = {}
        if (silent) hints['suppress-sound'] = new Variant('b', true)
        if (icon) hints['image-data'] = await pictureHint(icon)
        const values = ['Korvane', 0, '', title, text, clickAction, hints, -1] as const
        const [number] = await found.call(service, 'Notify', ['susssasa{sv}i', ...values])
        return number as number
      })
      const notice = new LinuxNotice(id, bus)
      // The second handler runs after the notice was returned, which leaves the caller time to
      // listen for the failure.
      id.then(
        number => open.set(number, notice),
        error => notice.emit('failed', error as Error),
      )
      return notice
    },
  }
}
