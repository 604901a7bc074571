import type { Router } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import { messageOf } from '#im/cache/notifications/statusChange'
import {
  type NotificationMessage,
  givenNotification,
  markNotificationRead,
} from '#web/shared/notifications/notification'
import { openNotification } from '#web/shared/notifications/openNotification'
import type { FoundNotice } from '../types'

const schedules = '25'

/** An appointment that was called off, or an invitation that waits for its answer, has no page to open. */
function hasNoPage(message: NotificationMessage): boolean {
  const { type, type_detail, pending } = givenNotification(message)
  if (textOf(type) !== schedules) return false
  const kind = textOf(type_detail)
  const isInvitation = /^(schedule|calendar_share)_invite/.test(kind)
  return kind === 'schedule_delete' || (isInvitation && textOf(pending) === '2')
}

/** Opens what a stored notification is about. It counts as read from now on. */
export function openNotice(row: FoundNotice, router: Router): void {
  const notices = KWIMCache.getNotifyManager()
  const message = notices.newMessage(messageOf(row))
  $eventbus.$emit('closeSearchList', true)
  $eventbus.$emit('switchList', 'all')
  if (hasNoPage(message)) markNotificationRead(message)
  else openNotification(message, router)
  notices.notifyUpdateByIds({ id: row.id })
  notices.notifyBatchReadByIds({ from: message.opposite?.id ?? row.room ?? '', notifyIds: [row.id] })
}
