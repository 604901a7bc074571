/*
 * Puts icons with menus into the desktop's panel over the session bus. Each tray has a connection
 * on which it exports an icon object and a menu object, takes a bus name and reports that name to
 * the panel service. Calls from the panel come back as method calls on the icon object, which the
 * tray passes on as events. In the other direction a setter writes a field first and then sends a
 * signal, so that a panel that reads again on the signal finds the new value.
 */
import dbus from 'dbus-next'
import { type Bus, openBus, type Service } from '#runtime/desktop/linux/bus'
import { PanelMenu } from '#runtime/desktop/linux/menu'
import { decodePng, type Picture } from '#runtime/desktop/picture'
import { Emitter } from '#runtime/emitter'
import { RuntimeError } from '#runtime/errors'
import type { MenuItem, Point, Tray, Trays } from '#runtime/types'

const { Interface } = dbus.interface
const panel: Service = {
  name: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  face: 'org.kde.StatusNotifierWatcher',
}
const itemPath = '/StatusNotifierItem'
const menuPath = '/Menu'
type PixelMap = [width: number, height: number, pixels: Buffer]

/** Panels take the opacity first. */
function pixelMap({ width, height, pixels }: Picture): PixelMap {
  // Four bytes a pixel: 10, 20, 30, 255 becomes 255, 10, 20, 30. The copy leaves the decoded
  // picture as it was.
  const turned = Buffer.alloc(pixels.length)
  for (let at = 0; at < pixels.length; at += 4) {
    turned[at] = pixels[at + 3]!
    turned.set(pixels.subarray(at, at + 3), at + 1)
  }
  return [width, height, turned]
}

/** The icon as panels read it, and the clicks that they tell. */
class PanelItem extends Interface {
  readonly Category = 'Communications'
  readonly Id = 'korvane'
  readonly Status = 'Active'
  readonly WindowId = 0
  readonly IconName = ''
  /** Panels then open the menu at any click. Those that do not know of it tell the click. */
  readonly ItemIsMenu = true
  readonly Menu = menuPath
  /**
   * Stays fixed: the text given to setTitle goes into XAyatanaLabel instead.
   */
  Title = 'Korvane'
  IconPixmap: PixelMap[] = []
  XAyatanaLabel = ''
  tooltip = ''

  constructor(private readonly tell: (event: 'click' | 'doubleClick' | 'rightClick', at: Point) => void) {
    super('org.kde.StatusNotifierItem')
  }
  /**
   * Put together at each read from the plain field, which is not exported itself. The four parts
   * must fit the signature (sa(iiay)ss): here no icon name, no pictures, the text and no further
   * description.
   */
  get ToolTip() {
    return ['', [], this.tooltip, '']
  }
  Activate(x: number, y: number) {
    this.tell('click', { x, y })
  }
  ContextMenu(x: number, y: number) {
    this.tell('rightClick', { x, y })
  }
  /**
   * Panels may call these two, as they are declared below; such calls succeed without any effect.
   */
  SecondaryActivate() {}
  Scroll() {}
  /**
   * Declared as signals below, so calling one sends it on the bus. What the method returns becomes
   * the signal's arguments.
   */
  NewIcon() {}
  NewToolTip() {}
  XAyatanaNewLabel() {
    return [this.XAyatanaLabel, this.XAyatanaLabel]
  }
}
// The library exports only what is named here, and packs values by these signatures. A field whose
// type changes needs its signature changed too: a(iiay) is a list of PixelMap.
PanelItem.configureMembers({
  properties: {
    Category: { signature: 's', access: 'read' },
    Id: { signature: 's', access: 'read' },
    Title: { signature: 's', access: 'read' },
    Status: { signature: 's', access: 'read' },
    WindowId: { signature: 'i', access: 'read' },
    IconName: { signature: 's', access: 'read' },
    IconPixmap: { signature: 'a(iiay)', access: 'read' },
    ToolTip: { signature: '(sa(iiay)ss)', access: 'read' },
    ItemIsMenu: { signature: 'b', access: 'read' },
    Menu: { signature: 'o', access: 'read' },
    XAyatanaLabel: { signature: 's', access: 'read' },
  },
  methods: {
    Activate: { inSignature: 'ii' },
    ContextMenu: { inSignature: 'ii' },
    SecondaryActivate: { inSignature: 'ii' },
    Scroll: { inSignature: 'is' },
  },
  signals: {
    NewIcon: { signature: '' },
    NewToolTip: { signature: '' },
    XAyatanaNewLabel: { signature: 'ss' },
  },
})

class LinuxTray
  extends Emitter<{ click: [Point]; doubleClick: [Point]; rightClick: [Point]; menu: [id: string] }>
  implements Tray
{
  readonly item = new PanelItem((event, at) => this.emit(event, at))
  readonly menu = new PanelMenu(id => this.emit('menu', id))
  /**
   * Tail of the queue of icon changes. It never stays rejected, as each step catches its own
   * error, so one bad picture does not block the next.
   */
  #icons = Promise.resolve()

  constructor(private readonly bus: Bus) {
    super()
  }

  setIcon(icon: Uint8Array) {
    const show = async () => {
      // Decoding comes first: if it fails, the icon before stays and no signal goes out.
      this.item.IconPixmap = [pixelMap(await decodePng(icon))]
      this.item.NewIcon()
    }
    // In order, so that the last one set is the one that stays.
    this.#icons = this.#icons.then(show).catch(error => process.emitWarning(error as Error))
  }
  setTooltip(text: string) {
    this.item.tooltip = text
    this.item.NewToolTip()
  }
  setTitle(text: string) {
    this.item.XAyatanaLabel = text
    this.item.XAyatanaNewLabel()
  }
  setMenu(menu: MenuItem[]) {
    this.menu.set(menu)
  }
  bounds() {
    return undefined
  }
  /** Panels drop the icons of connections that end. */
  remove() {
    this.bus.close()
  }
}

/** Each icon has a connection of its own. */
export function createTrays(): Trays & { close(): void } {
  const open = new Set<LinuxTray>()
  // Counts over all trays of this process; with the process id it keeps bus names apart. In
  // process 4242 the second name ends in -4242-2.
  let count = 0
  return {
    async create({ icon, tooltip = '', title = '', menu = [] }) {
      // Decoded before the connection opens, so that a broken picture fails with its own error and
      // leaves nothing to close.
      const picture = pixelMap(await decodePng(icon))
      const bus = await openBus('session')
      const tray = new LinuxTray(bus)
      try {
        tray.item.IconPixmap = [picture]
        tray.item.tooltip = tooltip
        tray.item.XAyatanaLabel = title
        tray.menu.set(menu)
        const name = `org.kde.StatusNotifierItem-${process.pid}-${++count}`
        // Both objects are in place before the name is taken and the panel is told, as the panel
        // may read them at once.
        bus.raw.export(itemPath, tray.item)
        bus.raw.export(menuPath, tray.menu)
        await bus.raw.requestName(name, 0)
        const register = () => bus.call(panel, 'RegisterStatusNotifierItem', ['s', name])
        await register()
        // A panel service that starts anew knows none of the earlier icons, so each new owner of
        // its name is told again. A failure then is only a warning, as the tray has long been
        // handed out.
        bus.listen('org.freedesktop.DBus', 'NameOwnerChanged', ([service, , owner]) => {
          if (service === panel.name && owner) register().catch(error => process.emitWarning(error as Error))
        })
      } catch (error) {
        // Ending the connection gives up the name and both objects with it.
        bus.close()
        throw new RuntimeError('NotSupported', 'no panel shows icons here', { cause: error })
      }
      open.add(tray)
      return tray
    },
    close() {
      for (const tray of open) tray.remove()
    },
  }
}
