import { createPopUps } from '#main/notifications/popUps'
import { type Shell } from '#main/types'

/** What pages tell the user outside of their window. */
export function registerNotifications(shell: Shell) {
  const { router } = shell
  const popUps = createPopUps(shell)

  router.handle('notification.custom.show', (from, request) => popUps.showNotification(request, from.id))
  router.handle('notification.custom.click', () => {
    popUps.clickActiveNotification()
    return true
  })
  router.handle('notification.custom.close', () => {
    popUps.closeActiveNotification()
    return true
  })
  router.handle('notification.custom.dragEnd', (_from, offset) => popUps.dragEnd(offset))
  router.on('notification.custom.dragMove', (_from, offset) => popUps.dragMove(offset))
  router.on('notification.custom.ready', (_from, measured) => void popUps.ready(measured))
  /** Of the switches that some systems have, the client asks none here: notices are on. */
  router.handle('notification.getStatus', () => ({ supported: false, systemEnabled: true, enabled: true }))
}
