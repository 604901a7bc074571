import type { LeftStorage } from '#constant/records'
import type { Shell } from '#main/types'

const isRecord = (value: unknown) => typeof value === 'object' && value !== null

/**
 * A page that opens another leaves its session storage for it, as browsers do, and the client what a page is to begin
 * with: for documents of one site alone. On the way there the page may sign in elsewhere.
 */
export function registerSessionStorages({ router, viewManager }: Pick<Shell, 'router' | 'viewManager'>) {
  const left = new Map<number, LeftStorage>()

  router.on('browser.storePendingSessionStorage', ({ origin }, { targetWebContentsId, snapshot }) => {
    if (Number.isInteger(targetWebContentsId) && isRecord(snapshot))
      left.set(targetWebContentsId, { session: snapshot, origin })
  })
  router.onSync('browser.consumePendingSessionStorage', (from, webContentsId) => {
    const view = viewManager.fromWebContentsId(webContentsId)
    const entry = left.get(webContentsId) ?? view?.storage
    if (entry?.origin !== from.origin) return null
    left.delete(webContentsId)
    if (view) view.storage = undefined
    return entry
  })
}
