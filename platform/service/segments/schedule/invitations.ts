import type { Backend } from '../../backend'
import { unmarked } from '../../http/markup'
import { languageFor, translator } from '../../pages/language'
import { textsFor } from '../../pages/texts/index'
import type { Appointment } from '../../work/appointments'

const text = (defaultText: string) => ({ defaultText })

function timeText({ startTime, endTime, allDay }: Appointment, language: string) {
  const format = (options: Intl.DateTimeFormatOptions) => (seconds: number) =>
    new Intl.DateTimeFormat(textsFor(language).tag, options).format(seconds * 1000)
  const day = format({ month: 'long', day: 'numeric', weekday: 'short' })
  const time = format({ hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
  return allDay
    ? `${day(startTime)} ${translator(language)('全天')}`
    : `${day(startTime)} ${time(startTime)}-${time(endTime)}`
}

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
  for (const member of members.map(String)) {
    const language = languageFor(backend.records, Number(member))
    const t = translator(language)
    const content = [timeText(appointment, language), place].filter(Boolean).join(t('，'))
    const { id } = backend.notices.add({
      account: 'notify_app',
      category: 'invitation',
      member,
      title: unmarked(t('{name}邀请您：{title}', { name: host, title })),
      content: unmarked(content),
      business,
    })
    const button = (name: string, operationType: string) => ({
      text: text(t(name)),
      actions: [
        {
          type: 'custom',
          data: { operationType, sid, startTime, endTime, scheduleIds: [sid], businessIds: [id] },
        },
      ],
    })
    const dialog = {
      dialogId: sid,
      titleZone: { text: text(t('日程邀请')) },
      contentZones: [{ title: { text: text(title) }, body: [{ text: text([host, content].join(t('，'))) }] }],
      bottomZone: {
        buttons: [
          button('拒绝', 'rejectSchedule'),
          button('查看详情', 'openScheduleDetailPage'),
          button('接受', 'allowSchedule'),
        ],
      },
    }
    const attributes = { noticeType: 'ZEQ_SCHEDULE_INVITE_NOTICE', dialogs: [dialog] }
    backend.messenger.push([member], { category: 'KorvaneNotice', from: 'schedule', attributes })
  }
}
