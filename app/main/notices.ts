import { randomUUID } from 'node:crypto'
import { type Shell } from '#main/types'

/** Pop-ups of pages, shown by the system itself. */
export function registerNotices({ router, runtime }: Pick<Shell, 'router' | 'runtime'>) {
  router.handle(
    'notification.custom.show',
    (from, { id = randomUUID(), title, message, data, callbackId }) => {
      const notice = runtime.desktop.notifications.show({ title, body: message, silent: true })
      const known = { callbackId: callbackId ?? '', senderWebContentsId: from.id }
      notice.on('click', () => from.send('notification.custom.callback', { ...known, data }))
      notice.on('closed', () => from.send('notification.custom.release', known))
      return { id, mode: 'show' }
    },
  )
}
