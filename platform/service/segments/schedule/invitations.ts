import type { Backend } from '../../backend'
import { unmarked } from '../../http/markup'
import { languageFor, translator } from '../../pages/language'
import type { Appointment } from '../../work/appointments'
import { showCard, timeText } from './cards'

/** All calendars in which the appointment stands, and the day on the desktop, show it as it is now. */
export function refreshCalendars({ messenger }: Backend, { creator, members }: Appointment) {
  for (const noticeType of ['schedule', 'ZEQ_SCHEDULE_REFRESH_NOTICE']) {
    const push = { category: 'KorvaneNotice', from: 'schedule', attributes: { noticeType } }
    messenger.push([creator, ...members].map(String), push)
  }
}

/** Those who are new among the members find it among their notices, and a card asks them to answer. */
export function invite(backend: Backend, appointment: Appointment, members: number[]) {
  const { id: sid, creator, title, startTime, endTime, place } = appointment
  const host = backend.people.get(creator)?.name ?? ''
  const business = {
    type: 25,
    type_detail: 'schedule_invite',
    pendingStatus: true,
    pending: 0,
    srcData: { sid, startTime, endTime },
  }
  for (const member of members) {
    const language = languageFor(backend.records, member)
    const t = translator(language)
    const content = [timeText(appointment, language), place].filter(Boolean).join(t('，'))
    const { id } = backend.notices.add({
      account: 'notify_app',
      category: 'invitation',
      member: String(member),
      title: unmarked(t('{name}邀请您：{title}', { name: host, title })),
      content: unmarked(content),
      business,
    })
    showCard(backend, member, appointment, {
      noticeType: 'ZEQ_SCHEDULE_INVITE_NOTICE',
      dialogId: sid,
      title: '日程邀请',
      lines: [[host, content].join(t('，'))],
      buttons: [
        ['拒绝', 'rejectSchedule'],
        ['查看详情', 'openScheduleDetailPage'],
        ['接受', 'allowSchedule'],
      ],
      data: { businessIds: [id] },
    })
  }
}
