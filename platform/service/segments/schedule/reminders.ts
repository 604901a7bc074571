import type { Backend } from '../../backend'
import { languageFor, translatorOf } from '../../pages/language'
import type { Appointment } from '../../work/appointments'
import { answerOf } from './answers'
import { showCard, timeText } from './cards'
import { notify } from './invitations'

const [minute, hour, day] = [60, 3600, 86_400]

/** What takes a whole day begins with the working day. */
const beginOf = ({ startTime, allDay }: Appointment) => startTime + (allDay ? 9 * hour : 0)

/** Whoever comes a little late still learns of it. */
function isDue(found: Appointment, now: number): boolean {
  const begin = beginOf(found)
  return found.reminder >= 0 && begin - found.reminder * minute <= now && now < begin + 5 * minute
}

/** Tells those who are signed in of what begins soon, each time once. Others learn of it when they come. */
export function remindMembers(backend: Backend): void {
  const { appointments, messenger, records } = backend
  const now = backend.now() / 1000
  for (const member of messenger.hub.online().map(Number)) {
    const told = records.list(member, 'reminder').filter(({ startTime }) => startTime > now - 2 * day)
    const due = appointments
      .between(member, now - 5 * minute, now + 2 * day)
      .filter(found => isDue(found, now) && answerOf(backend, member, found.id) !== 2)
      .filter(({ id, startTime }) => !told.some(one => one.sid === id && one.startTime === startTime))
    if (!due.length) continue
    const added = due.map(({ id: sid, startTime }) => ({ sid, startTime }))
    records.replace(member, 'reminder', [...told.map(({ sid, startTime }) => ({ sid, startTime })), ...added])
    for (const found of due) {
      const lines = [timeText(found, languageFor(records, member)), found.place].filter(Boolean)
      const t = translatorOf(records, member)
      const title = t('日程提醒：{title}', { title: found.title })
      const { id } = notify(backend, member, found, {
        kind: 'schedule_remind',
        title,
        content: lines.join(t('，')),
      })
      showCard(backend, member, found, {
        noticeType: 'zeq_agenda_alert_notice',
        dialogId: `${found.id}-${found.startTime}`,
        title: '日程提醒',
        lines,
        buttons: [['我知道了'], ['查看详情', 'openScheduleDetailPage']],
        notice: id,
      })
    }
  }
}
