import dbus from 'dbus-next'
import { type Bus, openBus, type Service } from '#runtime/desktop/linux/bus'

const { Interface } = dbus.interface
type Layout = [number, Record<string, { value: unknown }>, { value: Layout }[]]

class Watcher extends Interface {
  readonly items: string[] = []
  constructor() {
    super('org.kde.StatusNotifierWatcher')
  }
  RegisterStatusNotifierItem(name: string) {
    this.items.push(name)
  }
}
Watcher.configureMembers({ methods: { RegisterStatusNotifierItem: { inSignature: 's' } } })

interface ShownNotice {
  id: number
  title: string
  body: string
}

class Notifier extends Interface {
  readonly shown: ShownNotice[] = []
  readonly withdrawn: number[] = []
  constructor() {
    super('org.freedesktop.Notifications')
  }
  GetCapabilities() {
    return ['body', 'body-markup', 'actions']
  }
  Notify(_application: string, _replaces: number, _icon: string, title: string, body: string) {
    const id = this.shown.length + 1
    this.shown.push({ id, title, body })
    return id
  }
  CloseNotification(id: number) {
    this.withdrawn.push(id)
    this.NotificationClosed(id, 3)
  }
  ActionInvoked(id: number, action: string) {
    return [id, action]
  }
  NotificationClosed(id: number, reason: number) {
    return [id, reason]
  }
}
Notifier.configureMembers({
  methods: {
    GetCapabilities: { outSignature: 'as' },
    Notify: { inSignature: 'susssasa{sv}i', outSignature: 'u' },
    CloseNotification: { inSignature: 'u' },
  },
  signals: { ActionInvoked: { signature: 'us' }, NotificationClosed: { signature: 'uu' } },
})

/** A panel that shows icons and notices, seen and used by a test. */
export async function startPanel() {
  const bus: Bus = await openBus('session')
  const watcher = new Watcher()
  const notifier = new Notifier()
  bus.raw.export('/StatusNotifierWatcher', watcher)
  bus.raw.export('/org/freedesktop/Notifications', notifier)
  await bus.raw.requestName('org.kde.StatusNotifierWatcher', 0)
  await bus.raw.requestName('org.freedesktop.Notifications', 0)
  const item = (): Service => ({
    name: watcher.items.at(-1)!,
    path: '/StatusNotifierItem',
    face: 'org.kde.StatusNotifierItem',
  })
  const menu = (): Service => ({ ...item(), path: '/Menu', face: 'com.canonical.dbusmenu' })
  const entries = async () => {
    const [, layout] = await bus.call(menu(), 'GetLayout', ['iias', 0, -1, []])
    const flat = ([number, properties, children]: Layout): { number: number; label: unknown }[] => [
      { number, label: properties.label?.value },
      ...children.flatMap(child => flat(child.value)),
    ]
    return flat(layout as Layout).slice(1)
  }
  return {
    notifier,
    icon: async () => {
      const [[width, height, pixels]] = (await bus.get(item(), 'IconPixmap')) as [[number, number, Buffer]]
      return { width, height, pixels }
    },
    tooltip: async () => ((await bus.get(item(), 'ToolTip')) as string[])[2],
    click: () => bus.call(item(), 'Activate', ['ii', 5, 7]),
    labels: async () => (await entries()).map(({ label }) => label),
    async choose(label: string) {
      const { number } = (await entries()).find(entry => entry.label === label)!
      await bus.call(menu(), 'Event', ['isvu', number, 'clicked', new dbus.Variant('i', 0), 0])
    },
    hasIcon: async () => {
      const daemon = { name: 'org.freedesktop.DBus', path: '/', face: 'org.freedesktop.DBus' }
      return (await bus.call(daemon, 'NameHasOwner', ['s', item().name]))[0]
    },
    lockScreen: (on: boolean) => bus.signal('/', 'org.freedesktop.ScreenSaver', 'ActiveChanged', ['b', on]),
    close: () => bus.close(),
  }
}
