import type { Router } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import { messageOf } from '#im/cache/notifications/statusChange'
import { confirm } from '#web/base'
import {
  type NotificationMessage,
  givenNotification,
  markNotificationRead,
} from '#web/shared/notifications/notification'
import { openNotification } from '#web/shared/notifications/openNotification'
import type { FoundNotice } from '../types'

const schedules = '25'

/** News without an address; an appointment that was called off, or an invitation that waits for its answer. */
function hasNoPage(message: NotificationMessage): boolean {
  const { type, type_detail, pending, url } = givenNotification(message)
  const kind = textOf(type_detail)
  if (textOf(type) !== schedules) return !kind && !url
  const isInvitation = /^(schedule|calendar_share)_invite/.test(kind)
  return kind === 'schedule_delete' || (isInvitation && textOf(pending) === '2')
}

/** Opens what a stored notification is about, or else shows its text. It counts as read from now on. */
export function openNotice(row: FoundNotice, router: Router): void {
  const notices = KWIMCache.getNotifyManager()
  const message = notices.newMessage(messageOf(row))
  $eventbus.$emit('closeSearchList', true)
  $eventbus.$emit('switchList', 'all')
  if (hasNoPage(message)) {
    markNotificationRead(message)
    const [title, text] = [textOf(row.title), textOf(row.content)]
    confirm({ title, message: text, noCancel: true, btnOkText: lang('我知道了') })
  } else openNotification(message, router)
  notices.notifyUpdateByIds({ id: row.id })
  notices.notifyBatchReadByIds({ from: message.opposite?.id ?? row.room ?? '', notifyIds: [row.id] })
}
