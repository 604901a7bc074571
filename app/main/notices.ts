import { randomUUID } from 'node:crypto'
import { type Notice } from '#runtime/types'
import { type Shell } from '#main/types'

/** Pop-ups of pages, shown by the system itself. */
export function registerNotices({ router, runtime }: Pick<Shell, 'router' | 'runtime'>) {
  /** A notice takes the place of the one with its tag. */
  const tagged = new Map<string, Notice>()
  router.handle(
    'notification.custom.show',
    (from, { id = randomUUID(), title, message, data, tag = '', callbackId }) => {
      const earlier = tagged.get(tag)
      earlier?.close()
      const notice = runtime.desktop.notifications.show({ title, body: message, silent: true })
      const known = { callbackId: callbackId ?? '', senderWebContentsId: from.id }
      notice.on('click', () => from.send('notification.custom.callback', { ...known, data }))
      notice.on('closed', () => {
        if (tagged.get(tag) === notice) tagged.delete(tag)
        from.send('notification.custom.release', known)
      })
      if (tag) tagged.set(tag, notice)
      return { id, mode: earlier ? 'replace' : 'show' }
    },
  )
}
