/*
 * Builds the assistant's cards for the calendar from the member's agenda. One lists the entries of
 * today, the other picks the first timed meeting that has not begun. Both return undefined when
 * there is nothing to show, so the caller has to have another answer ready.
 */
import { agendaOf, dayOf, timeOf } from '../../answers/calendar'
import { questionOf } from '../../answers/questionOf'
import type { Call } from '../../http/call'
import type { Card } from './cards'

/** The member's day. Without an entry in it, a word says more. */
export function agendaCard(call: Call): Card | undefined {
  const today = agendaOf(questionOf(call))
  if (!today.length) return undefined
  const listData = today.map(({ id, title, allDay, startTime, endTime }) => ({
    id,
    title,
    show_start_time: allDay ? '全天' : timeOf(startTime),
    show_end_time: allDay ? '' : timeOf(endTime),
  }))
  // The backend's clock runs in milliseconds, while the agenda and its helpers count in seconds.
  const showData = { scheduleDate: dayOf(call.backend.now() / 1000), listData }
  return {
    data: {
      modelID: 25,
      data: { text: `今天有${today.length}个日程`, title: { text: '日程' }, content: { showData } },
    },
  }
}

/** The next one that he takes part in. */
export function meetingCard(call: Call, buttons: object[]): Card | undefined {
  // All-day entries are passed over, and so is a meeting that has already started: its start must
  // lie after now.
  const next = agendaOf(questionOf(call), 0, 14).find(
    ({ allDay, startTime }) => !allDay && startTime * 1000 > call.backend.now(),
  )
  if (!next) return undefined
  const time = `${dayOf(next.startTime)} ${timeOf(next.startTime)} - ${timeOf(next.endTime)}`
  const showData = { topic: next.title, time, location: next.place || '未定' }
  const operation = { horizontal: 'true', layout: 'right', buttons }
  return {
    data: {
      modelID: 19,
      data: { text: '您的下一个会议', title: { text: '会议' }, content: { showData }, operation },
    },
  }
}
