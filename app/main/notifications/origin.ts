import type { CustomNotification } from '#main/notifications/item'
import type { Runtime } from '#runtime/types'

/** The page that asked for a notice. It may be gone by now. */
export function originOf(runtime: Pick<Runtime, 'page'>) {
  const pageOf = ({ senderWebContentsId }: CustomNotification) => runtime.page(senderWebContentsId)
  return {
    tellClick(item: CustomNotification) {
      const { callbackId, data, senderWebContentsId } = item
      pageOf(item)?.send('notification.custom.callback', { callbackId, data, senderWebContentsId })
    },
    /** Nobody will click it any more. */
    release(item: CustomNotification) {
      const { callbackId, senderWebContentsId } = item
      if (callbackId) pageOf(item)?.send('notification.custom.release', { callbackId, senderWebContentsId })
    },
  }
}
export type Origin = ReturnType<typeof originOf>
