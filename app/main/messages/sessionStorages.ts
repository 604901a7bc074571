import type { SessionStorageSnapshot } from '#constant/records'
import type { Shell } from '#main/types'

const isRecord = (value: unknown) => typeof value === 'object' && value !== null

/**
 * A page that opens another leaves its session storage for it, as browsers do: for documents of its own site alone.
 * On the way there the other one may sign in elsewhere.
 */
export function registerSessionStorages({ router }: Pick<Shell, 'router'>) {
  const left = new Map<number, { snapshot: SessionStorageSnapshot; origin: string }>()

  router.on('browser.storePendingSessionStorage', ({ origin }, { targetWebContentsId, snapshot }) => {
    if (Number.isInteger(targetWebContentsId) && isRecord(snapshot))
      left.set(targetWebContentsId, { snapshot, origin })
  })
  router.onSync('browser.consumePendingSessionStorage', (from, webContentsId) => {
    const entry = left.get(webContentsId)
    if (entry?.origin !== from.origin) return null
    left.delete(webContentsId)
    return entry.snapshot
  })
}
