import { formatTimestamp } from './dateText'
import { lang } from './language'

interface TimeRange {
  startTime: number | ''
  endTime: number | ''
}

const day = 86_400_000

export const getTodayStart = (now = new Date()): number => new Date(now).setHours(0, 0, 0, 0)

/** The ranges that lists of to-dos offer. */
const starts: Partial<Record<string, (now: Date) => number>> = {
  oneWeek: now => now.getTime() - 7 * day,
  twoWeek: now => now.getTime() - 14 * day,
  oneMonth: now => now.getTime() - 30 * day,
  lastYearToNow: now => new Date(now.getFullYear() - 1, 0).getTime(),
}

/** Up to the end of today; empty for a name that is no range. */
export function getTimeRange(preset: string, now = new Date()): TimeRange {
  const startTime = Object.hasOwn(starts, preset) && starts[preset]?.(now)
  return startTime
    ? { startTime, endTime: new Date(now).setHours(23, 59, 59, 999) }
    : { startTime: '', endTime: '' }
}

export const formatDateRange = ({ startTime, endTime }: TimeRange): string =>
  `${formatTimestamp(startTime, 'yyyy-MM-dd')} ${lang('至')} ${formatTimestamp(endTime, 'yyyy-MM-dd')}`
