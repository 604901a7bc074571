import type { Backend } from '../../backend'
import { unmarked } from '../../http/markup'
import { languageFor, translator, translatorOf } from '../../pages/language'
import type { Appointment } from '../../work/appointments'
import { type Card, showCard, timeText } from './cards'

/** All calendars in which the appointment stands, and the day on the desktop, show it as it is now. */
export function refreshCalendars({ messenger }: Backend, { creator, members }: Appointment) {
  for (const noticeType of ['schedule', 'ZEQ_SCHEDULE_REFRESH_NOTICE']) {
    const push = { category: 'KorvaneNotice', from: 'schedule', attributes: { noticeType } }
    messenger.push([creator, ...members].map(String), push)
  }
}

export const openButton: Card['buttons'][0] = ['查看详情', 'openScheduleDetailPage']
export const answerButtons: Card['buttons'] = [
  ['拒绝', 'rejectSchedule'],
  openButton,
  ['接受', 'allowSchedule'],
]

/** When and where, as the member reads it. */
export function placeAndTime({ records }: Backend, member: number, found: Appointment) {
  const language = languageFor(records, member)
  const t = translator(language)
  const parts = [timeText(found, language), found.weekly && t('每周重复'), found.place]
  return parts.filter(Boolean).join(t('，'))
}

/** Puts something about an appointment among a member's notices. From there it shows beside other programs, too. */
export function notify(
  { notices, url }: Backend,
  member: number,
  { id: sid, startTime, endTime }: Appointment,
  { kind, title, content }: { kind: string; title: string; content: string },
) {
  const isInvitation = kind === 'schedule_invite'
  const page = `${url}/sorrel-ec-schedule/zul-wh/schedule/index.html`
  const more = isInvitation
    ? { pendingStatus: true, pending: 0 }
    : { webUrl: `${page}?type=showScheduleDetail&id=${sid}&date=${startTime}` }
  return notices.add({
    account: 'notify_app',
    category: isInvitation ? 'invitation' : 'schedule',
    member: String(member),
    title: unmarked(title),
    content: unmarked(content),
    business: { type: 25, type_detail: kind, srcData: { sid, startTime, endTime }, ...more },
  })
}

/** Those who are new among the members find it among their notices, and a card asks them to answer. */
export function invite(backend: Backend, appointment: Appointment, members: number[]) {
  const { id: sid, creator, title } = appointment
  const host = backend.people.get(creator)?.name ?? ''
  for (const member of members) {
    const t = translatorOf(backend.records, member)
    const content = placeAndTime(backend, member, appointment)
    const { id } = notify(backend, member, appointment, {
      kind: 'schedule_invite',
      title: t('{name}邀请您：{title}', { name: host, title }),
      content,
    })
    showCard(backend, member, appointment, {
      noticeType: 'ZEQ_SCHEDULE_INVITE_NOTICE',
      dialogId: sid,
      title: '日程邀请',
      lines: [[host, content].join(t('，'))],
      buttons: answerButtons,
      data: { businessIds: [id] },
    })
  }
}
