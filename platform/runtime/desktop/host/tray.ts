/*
 * Makes icons in the host's tray and passes on the clicks and menu choices that carry their id.
 * The full look of an icon is kept on this side too, because a host that was started again knows
 * nothing of it and must be told all. `create` waits for the host's first answer, so a refused
 * icon gives no object.
 */
import type { Host } from '#runtime/desktop/host/host'
import type { TrayLook } from '#runtime/desktop/host/protocol'
import type { HostScreens } from '#runtime/desktop/host/screens'
import { Emitter } from '#runtime/emitter'
import type { MenuItem, Point, Tray, Trays } from '#runtime/types'

class HostTray
  extends Emitter<{ click: [Point]; doubleClick: [Point]; rightClick: [Point]; menu: [id: string] }>
  implements Tray
{
  /**
   * Functions that end the two subscriptions and the telling of new hosts.
   */
  readonly #ends
  constructor(
    private readonly host: Host,
    screens: HostScreens,
    private readonly id: number,
    private readonly look: TrayLook,
  ) {
    super()
    this.#ends = [
      host.on('tray', ({ id: tray, what, x, y }) => {
        if (tray === id) this.emit(what, screens.layout.toPoint({ x, y }))
      }),
      host.on('menu', ({ id: tray, item }) => {
        if (tray === id) this.emit('menu', item)
      }),
      host.keep(() => host.tell('setTray', { id, ...look })),
    ]
  }
  /**
   * Changes the kept object in place, since the function given to `keep` holds the same one. The
   * host gets just the changed part.
   */
  #change(look: TrayLook) {
    Object.assign(this.look, look)
    this.host.tell('setTray', { id: this.id, ...look })
  }
  setIcon(icon: Uint8Array) {
    this.#change({ icon: Buffer.from(icon).toString('base64') })
  }
  setTooltip(tooltip: string) {
    this.#change({ tooltip })
  }
  setTitle(title: string) {
    this.#change({ title })
  }
  setMenu(menu: MenuItem[]) {
    this.#change({ menu })
  }
  bounds() {
    return undefined
  }
  /**
   * The kept function goes too, or the next host would bring the icon back.
   */
  remove() {
    for (const end of this.#ends) end()
    this.host.tell('removeTray', { id: this.id })
  }
}

export function createTrays(host: Host, screens: HostScreens): Trays {
  let lastId = 0
  return {
    async create({ icon, tooltip = '', title = '', menu = [] }) {
      const id = ++lastId
      const look = { icon: Buffer.from(icon).toString('base64'), tooltip, title, menu }
      await host.call('setTray', { id, ...look })
      return new HostTray(host, screens, id, look)
    },
  }
}
