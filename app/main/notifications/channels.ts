import { createPopUps } from '#main/notifications/popUps'
import type { Shell } from '#main/types'

/** What pages tell the user outside of their window. */
export function registerNotifications(shell: Shell) {
  const { router } = shell
  const popUps = createPopUps(shell)

  router.handle('notification.custom.show', (from, request) => popUps.showNotification(request, from.id))
  router.handle('notification.custom.click', (_from, card) => popUps.clickActiveNotification(card?.id))
  router.handle('notification.custom.close', (_from, card) => popUps.closeActiveNotification(card?.id))
  router.handle('notification.custom.dragEnd', (_from, offset) => popUps.dragEnd(offset))
  router.on('notification.custom.dragMove', (_from, offset) => popUps.dragMove(offset))
  router.on('notification.custom.ready', (_from, measured) => void popUps.ready(measured))
  router.handle('notification.getStatus', async () => {
    const { notifications } = shell.runtime.desktop
    try {
      const areWanted = await notifications.areWanted?.()
      const enabled = areWanted ?? true
      return { supported: areWanted !== undefined, systemEnabled: enabled, enabled }
    } catch (error) {
      shell.loggers.logger.error('读取系统通知开关失败，按开启处理', { error })
      return { supported: true, systemEnabled: true, enabled: true }
    }
  })
}
