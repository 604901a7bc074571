import dbus from 'dbus-next'
import type { MenuItem } from '#runtime/types'

const { Variant } = dbus
const { Interface } = dbus.interface
type Properties = Record<string, InstanceType<typeof Variant>>
type Layout = [number: number, properties: Properties, children: InstanceType<typeof Variant>[]]

/** The menu's entries by number, as panels ask for them; 0 is the menu itself. */
interface Entry {
  item: MenuItem
  children: number[]
}

const propertiesOf = (item: MenuItem): Properties => {
  if (item.type === 'separator') return { type: new Variant('s', 'separator') }
  const properties: Properties = {
    // An underline marks a key in labels, unless it is doubled.
    label: new Variant('s', (item.label ?? '').replaceAll('_', '__')),
    enabled: new Variant('b', item.enabled !== false),
  }
  if (item.type === 'checkbox') {
    properties['toggle-type'] = new Variant('s', 'checkmark')
    properties['toggle-state'] = new Variant('i', item.checked ? 1 : 0)
  }
  if (item.submenu) properties['children-display'] = new Variant('s', 'submenu')
  return properties
}

/** A menu that a panel draws and whose choices it tells. */
export class PanelMenu extends Interface {
  readonly Version = 3
  readonly Status = 'normal'
  readonly TextDirection = 'ltr'
  readonly IconThemePath: string[] = []
  #entries: Entry[] = []
  #revision = 1

  constructor(private readonly chosen: (id: string) => void) {
    super('com.canonical.dbusmenu')
    this.#fill([])
  }

  set(items: MenuItem[]) {
    this.#fill(items)
    this.#revision++
    this.LayoutUpdated()
  }

  #fill(items: MenuItem[]) {
    this.#entries = []
    const add = (item: MenuItem): number => {
      const entry: Entry = { item, children: [] }
      const number = this.#entries.push(entry) - 1
      entry.children = (item.submenu ?? []).map(add)
      return number
    }
    add({ submenu: items })
  }

  #layout(number: number, depth: number): Layout {
    const { item, children } = this.#entries[number]!
    const below = depth === 0 ? [] : children.map(child => this.#layout(child, depth - 1))
    return [number, propertiesOf(item), below.map(layout => new Variant('(ia{sv}av)', layout))]
  }

  GetLayout(parent: number, depth: number) {
    return [this.#revision, this.#entries[parent] ? this.#layout(parent, depth) : [parent, {}, []]]
  }
  GetGroupProperties(numbers: number[]) {
    const wanted = numbers.length ? numbers : this.#entries.map((_, number) => number)
    return wanted.flatMap(number => {
      const entry = this.#entries[number]
      return entry ? [[number, propertiesOf(entry.item)]] : []
    })
  }
  GetProperty(number: number, name: string) {
    return propertiesOf(this.#entries[number]?.item ?? {})[name] ?? new Variant('s', '')
  }
  Event(number: number, kind: string) {
    const item = this.#entries[number]?.item
    if (kind === 'clicked' && item?.id !== undefined && item.enabled !== false) this.chosen(item.id)
  }
  EventGroup(events: [number, string][]) {
    for (const [number, kind] of events) this.Event(number, kind)
    return []
  }
  AboutToShow() {
    return false
  }
  AboutToShowGroup() {
    return [[], []]
  }
  LayoutUpdated() {
    return [this.#revision, 0]
  }
}

PanelMenu.configureMembers({
  properties: {
    Version: { signature: 'u', access: 'read' },
    Status: { signature: 's', access: 'read' },
    TextDirection: { signature: 's', access: 'read' },
    IconThemePath: { signature: 'as', access: 'read' },
  },
  methods: {
    GetLayout: { inSignature: 'iias', outSignature: 'u(ia{sv}av)' },
    GetGroupProperties: { inSignature: 'aias', outSignature: 'a(ia{sv})' },
    GetProperty: { inSignature: 'is', outSignature: 'v' },
    Event: { inSignature: 'isvu' },
    EventGroup: { inSignature: 'a(isvu)', outSignature: 'ai' },
    AboutToShow: { inSignature: 'i', outSignature: 'b' },
    AboutToShowGroup: { inSignature: 'ai', outSignature: 'aiai' },
  },
  signals: { LayoutUpdated: { signature: 'ui' } },
})
