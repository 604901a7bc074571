import { type SessionStorageSnapshot } from '#constant/records'
import { type Shell } from '#main/types'

const isRecord = (value: unknown) => typeof value === 'object' && value !== null

/** A page that opens another leaves its session storage for it, as browsers do for windows of one site. */
export function registerSessionStorages({ router }: Pick<Shell, 'router'>) {
  const left = new Map<number, SessionStorageSnapshot>()

  router.on('browser.storePendingSessionStorage', (_from, { targetWebContentsId, snapshot }) => {
    if (Number.isInteger(targetWebContentsId) && isRecord(snapshot)) left.set(targetWebContentsId, snapshot)
  })
  router.onSync('browser.consumePendingSessionStorage', (_from, webContentsId) => {
    const snapshot = left.get(webContentsId) ?? null
    left.delete(webContentsId)
    return snapshot
  })
}
