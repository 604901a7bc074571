import { formatShortDateTime, formatTimestamp } from '#common/dateText'
import { lang } from '#common/language'
import type { CategoryHits } from '../types'

type Schedule = CategoryHits['schedule']

/** When on its day a schedule is; of one that takes several days, each has a row. */
export function getScheduleTime({ startTime, endTime, allDay, isCross, seq, total }: Schedule): string {
  const [start, end] = [startTime, endTime].map(time => formatTimestamp(time, 'HH:mm'))
  if (allDay) return lang('全天')
  if (!isCross) return `${start}-${end}`
  if (Number(seq) === 1) return start!
  return Number(seq) === Number(total) ? lang('直到<%=num%>', { num: end }) : lang('全天')
}

/** From when to when it is. */
export const scheduleSpan = ({ startTime, endTime }: Schedule): string =>
  `${formatShortDateTime(startTime)}~${formatShortDateTime(endTime)}`
