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

/**
 * Whether a time lies in the range that the user has chosen. Without a beginning there is no end either: what comes
 * later belongs to it, too.
 */
export function isInTimeRange(
  time: number,
  { startTime, endTime }: { startTime?: number | string; endTime?: number | string },
  tolerance = 0,
): boolean {
  const [from, to] = [Number(startTime), Number(endTime)]
  if (!from) return true
  return to ? time >= from - tolerance && time <= to + tolerance : time > from - tolerance
}

export const formatDateRange = ({ startTime, endTime }: TimeRange): string =>
  `${formatTimestamp(startTime, 'yyyy-MM-dd')} ${lang('至')} ${formatTimestamp(endTime, 'yyyy-MM-dd')}`
