import { randomBytes } from 'node:crypto'
import type { NotificationCard, NotificationRequest } from '#constant/channels/desktop'
import { notificationGeometry } from '#main/notifications/geometry'

/** One notice on its way: waiting, shown, or gone. */
export interface CustomNotification extends NotificationCard {
  tag: string
  windowHeight: number
  /** Milliseconds from the moment at which it stands there. */
  duration: number
  /** Neither the client nor the desktop could show it at first. */
  isRepeated?: true
}

const shortest = 2000
const usual = 5000

function durationOf({ duration, timeout }: { duration?: unknown; timeout?: unknown }) {
  const given = [duration, timeout].map(value => Number.parseFloat(String(value))).find(Number.isFinite)
  return given === undefined ? usual : Math.max(shortest, given)
}

export const notificationOf = (
  request: NotificationRequest,
  senderWebContentsId: number,
): CustomNotification => ({
  id: request.id || `${Date.now()}-${randomBytes(4).toString('hex')}`,
  title: request.title,
  message: request.message,
  icon: request.icon ?? '',
  data: request.data ?? {},
  tag: request.tag ?? '',
  callbackId: request.callbackId ?? '',
  senderWebContentsId,
  windowHeight: notificationGeometry.WINDOW_MIN_HEIGHT,
  duration: durationOf(request),
})
