/*
 * Keeps the widget lists in the Preferences_Widget configuration, each under a key of member id
 * and space id, such as 7-A. Looking up reads the current space alone; switching on or off reaches
 * every space of the member, and new addresses go to the current one. Nothing is cached here, so
 * each call goes by the member and space of that moment.
 */
import type { WidgetEntry } from '#constant/channels/desktop'
import type { Shell } from '#main/types'

const isEntry = (value: unknown): value is WidgetEntry =>
  typeof value === 'object' && value !== null && typeof (value as WidgetEntry).id === 'string'

/** The widgets that a member has put on his desktop, one list for each space. */
export function createSavedWidgets({ configuration, ctx }: Pick<Shell, 'configuration' | 'ctx'>) {
  const file = () => configuration('Preferences_Widget')
  const keyOf = (tenantId: string) => `${ctx.userInfo?.member_id}-${tenantId}`
  const currentKey = () => keyOf(ctx.tenantId)
  // The set drops the doubled key when the current space is in the list too.
  const everyKey = () =>
    new Set([currentKey(), ...ctx.spaceList.array.map(({ tenantId }) => keyOf(tenantId))])

  function read(key = currentKey()): WidgetEntry[] {
    const saved = file().get(key)
    return Array.isArray(saved) ? saved.filter(isEntry) : []
  }

  return {
    current: () => read(),
    find: (id: string | undefined) => read().find(entry => entry.id === id),

    /** Adds a widget to every space, or switches it on there. */
    async enable(entry: WidgetEntry) {
      const known = read()
      const isKnown = known.some(({ id }) => id === entry.id)
      // A known widget keeps its saved place and size; only address and enabled change.
      const list = isKnown
        ? known.map(one => (one.id === entry.id ? { ...one, url: entry.url, enabled: true } : one))
        : [...known, { ...entry, enabled: true }]
      for (const key of everyKey()) await file().set(key, list)
      return list.find(({ id }) => id === entry.id)!
    },
    async disable(id: string) {
      for (const key of everyKey()) {
        const list = read(key)
        // Each space's list is judged by itself, and one where the widget is missing or off
        // already is not written.
        if (!list.some(entry => entry.id === id && entry.enabled)) continue
        await file().set(
          key,
          list.map(entry => (entry.id === id ? { ...entry, enabled: false } : entry)),
        )
      }
    },
    /** The addresses of this space's widgets. */
    async readdress(addresses: ReadonlyMap<string, string>) {
      const list = read().map(entry => ({ ...entry, url: addresses.get(entry.id) ?? entry.url }))
      await file().set(currentKey(), list)
    },
  }
}
export type SavedWidgets = ReturnType<typeof createSavedWidgets>
