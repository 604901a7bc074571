import { fieldsOf, readFields } from '#common/json'
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import type { IMMessage } from '#im/cache/messages/message'
import type { IMNotifyMessage } from '#im/cache/notifications/notifyMessage'

/** What carries a notification: a notification, or a message that it was sent on with. */
export type NotificationMessage = IMMessage &
  Partial<Pick<IMNotifyMessage, 'status' | 'notifyId' | 'httpUrl' | 'appId'>>

export const notificationIdOf = ({ id, notifyId = '' }: NotificationMessage) => id || notifyId

/** The notification as its application sent it. */
export const givenNotification = ({ data }: IMMessage) => readFields(fieldsOf(data.extend).zeqdata)

/** What is answered elsewhere is no news among the notifications any more. */
export async function markBusinessRead(businessId: string): Promise<void> {
  if (!businessId) return
  const reply = await serviceApi.notifyCenter.setReadedByBusinessId(businessId)
  if (isError(reply)) logger.error({ message: '日程邀请答复后标已读失败', extra: { businessId, reply } })
}

const workAccount = 'notify_app'

/** Tells the service. The list hears of it by the service's push. */
export function markNotificationRead(message: NotificationMessage): void {
  if (message.status !== 'unread') return
  const notifyType = message.from?.id === workAccount ? 'NOTIFY' : 'ALARM'
  void serviceApi.notifyCenter.settingRead({ notifyId: notificationIdOf(message), notifyType })
}

/** Members are named by their numbers as well: "@12_34@". Each sign is looked at but once or twice, however many there are. */
export const withoutNumbers = (text: string): string => text.replace(/@\d(?:\d+|\d*_\d+)@/g, '')
