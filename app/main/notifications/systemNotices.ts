import type { CustomNotification } from '#main/notifications/item'
import type { Origin } from '#main/notifications/origin'
import type { Logger } from '#main/types'
import type { Notice, Notifications } from '#runtime/types'

/** Notices of the desktop itself, for when the client's own pop-up cannot show one. */
export function createSystemNotices(notifications: Notifications, origin: Origin, logger: Logger) {
  /** A notice takes the place of the one with its tag. */
  const tagged = new Map<string, Notice>()

  return function show(item: CustomNotification, onFailed: () => void) {
    const { title, message, tag } = item
    tagged.get(tag)?.close()
    const notice = notifications.show({ title, body: message, silent: true })
    const forget = () => tagged.get(tag) === notice && tagged.delete(tag)
    notice.on('click', () => origin.tellClick(item))
    notice.on('closed', () => {
      forget()
      origin.release(item)
    })
    notice.on('failed', error => {
      logger.warn('系统通知展示失败', { error })
      forget()
      onFailed()
    })
    if (tag) tagged.set(tag, notice)
  }
}
