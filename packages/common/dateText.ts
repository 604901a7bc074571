import { lang } from './language'

/** Epoch milliseconds or seconds, also as text, or anything that a Date is made of. 0 stands for no time. */
export type Time = number | string | Date | null | undefined

const dayLength = 86_400_000
const weekDays = ['周日', '周一', '周二', '周三', '周四', '周五', '周六']
const two = (value: number) => String(value).padStart(2, '0')

function readTime(time: NonNullable<Time>) {
  const number = Number(time)
  if (Number.isNaN(number) || time instanceof Date) return new Date(time)
  return new Date(String(Math.trunc(number)).length === 10 ? number * 1000 : number)
}

function toDate(time: Time): Date | undefined {
  if (!time || time === '0') return undefined
  const date = readTime(time)
  return Number.isNaN(date.getTime()) ? undefined : date
}

const fieldsOf = (date: Date) => ({
  yyyy: String(date.getFullYear()),
  MM: two(date.getMonth() + 1),
  dd: two(date.getDate()),
  HH: two(date.getHours()),
  mm: two(date.getMinutes()),
  ss: two(date.getSeconds()),
})

const patterns = [
  'yyyy',
  'yyyy-MM-dd',
  'MM-dd HH:mm',
  'yyyy-MM-dd HH:mm',
  'yyyy-MM-dd HH:mm:ss',
  'HH:mm',
  'yyyy-MM-dd-HH-mm-ss',
] as const
export type TimePattern = (typeof patterns)[number]

/** Any other pattern stands for date and time with seconds. */
export function formatTimestamp(time: Time, pattern?: TimePattern | (string & {})): string {
  const date = toDate(time)
  if (!date) return ''
  const fields = fieldsOf(date)
  const known = patterns.find(one => one === pattern) ?? 'yyyy-MM-dd HH:mm:ss'
  return known.replace(/yyyy|MM|dd|HH|mm|ss/g, name => fields[name as keyof typeof fields])
}

/** Days since 1970 in local time; 4 January 1970 was a Sunday. */
const dayNumber = (date: Date) =>
  Math.floor(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / dayLength)
const weekNumber = (date: Date, firstDay = 0) => Math.floor((dayNumber(date) + 4 - firstDay) / 7)

function compared(date: Date, now: Date) {
  const daysAgo = dayNumber(now) - dayNumber(date)
  return {
    isToday: daysAgo === 0,
    isYesterday: daysAgo === 1,
    isThisYear: date.getFullYear() === now.getFullYear(),
  }
}

/** Without zeros in front: 2024/3/9. */
const shortDate = (date: Date, separator: string, withYear: boolean) =>
  [...(withYear ? [date.getFullYear()] : []), date.getMonth() + 1, date.getDate()].join(separator)

const weekDay = (date: Date) => lang(weekDays[date.getDay()] ?? '')

/** Today the time, this year day and time, else the whole date. */
export function formatDayTime(time: Time, now = new Date()): string {
  const date = toDate(time)
  if (!date) return ''
  return compared(date, now).isToday ? formatTimestamp(date, 'HH:mm') : formatShortDateTime(date, now)
}
export { formatDayTime as formatDateLength }

export function formatShortDateTime(time: Time, now = new Date()): string {
  const date = toDate(time)
  if (!date) return ''
  return formatTimestamp(date, compared(date, now).isThisYear ? 'MM-dd HH:mm' : 'yyyy-MM-dd HH:mm')
}

interface BriefTimeOptions {
  /** 0 is Sunday. */
  weekStartDay?: number
  /** The day alone, without the time. */
  brief?: boolean
}

/** The label of a row in a list of conversations or messages. */
export function formatBriefTime(
  time: Time,
  { weekStartDay = 0, brief = true }: BriefTimeOptions = {},
  now = new Date(),
): string {
  const date = toDate(time)
  if (!date) return ''
  const { isToday, isYesterday, isThisYear } = compared(date, now)
  const clock = formatTimestamp(date, 'HH:mm')
  if (isToday) return clock
  const isThisWeek = weekNumber(date, weekStartDay) === weekNumber(now, weekStartDay)
  const day = isYesterday ? lang('昨天') : isThisWeek ? weekDay(date) : ''
  if (day) return brief ? day : `${day} ${clock}`
  if (!brief) return formatShortDateTime(date, now)
  return isThisYear ? shortDate(date, '-', false) : shortDate(date, '/', true)
}
export { formatBriefTime as chatTimeLabel }

/** The label between messages of a conversation. */
export function formatChatTime(time: Time, dateOnly = false, now = new Date()): string {
  const date = toDate(time)
  if (!date) return ''
  const { isToday, isYesterday, isThisYear } = compared(date, now)
  const clock = dateOnly ? '' : ` ${formatTimestamp(date, 'HH:mm')}`
  if (!isThisYear) return shortDate(date, '-', true) + clock
  if (weekNumber(date) !== weekNumber(now)) return shortDate(date, '-', false) + clock
  if (isToday) return clock.trim()
  return (isYesterday ? lang('昨天') : weekDay(date)) + clock
}

export function formatDateLabel(time: Time): string {
  const date = toDate(time)
  return date ? `${shortDate(date, '/', true)} ${formatTimestamp(date, 'HH:mm')}` : ''
}

export function getDateParts(time: number | string | Date, now = new Date()) {
  const date = toDate(time) ?? now
  const { MM: month, dd: day, HH: hour, mm: minute } = fieldsOf(date)
  return {
    isToday: compared(date, now).isToday,
    year: date.getFullYear(),
    month,
    day,
    hour,
    minute,
    weekDay: weekDay(date),
  }
}

/** The next whole hour, or the time itself when it is one, in epoch seconds. */
export const nextWholeHourSeconds = (date: Date = new Date()) => {
  const hour = new Date(date)
  hour.setMinutes(0, 0, 0)
  if (hour < date) hour.setHours(hour.getHours() + 1)
  return hour.getTime() / 1000
}
