/*
 * Checks the date texts against fixed moments, passing `now` explicitly wherever the expected text
 * depends on it. A table covers the usual distances from one Wednesday; the later tests cover
 * turns of week and year, patterns, missing times and rounding to the hour.
 */
import { expect, it } from 'vitest'
import {
  formatBriefTime,
  formatChatTime,
  formatDateLabel,
  formatDayTime,
  formatShortDateTime,
  formatTimestamp,
  nextWholeHourSeconds,
} from './dateText'

/**
 * Text with a time but no zone is read as local time, which is also what the formatters print.
 */
const at = (text: string) => new Date(text)
/** A Wednesday. */
const wednesday = at('2024-03-13T12:00:00')

it.each([
  // time, day and time, brief, with time, between messages
  ['2024-03-13T09:05:00', '09:05', '09:05', '09:05', '09:05'],
  ['2024-03-12T23:59:00', '03-12 23:59', '昨天', '昨天 23:59', '昨天 23:59'],
  ['2024-03-10T00:00:00', '03-10 00:00', '周日', '周日 00:00', '周日 00:00'],
  ['2024-03-09T08:00:00', '03-09 08:00', '3-9', '03-09 08:00', '3-9 08:00'],
  ['2023-12-31T08:00:00', '2023-12-31 08:00', '2023/12/31', '2023-12-31 08:00', '2023-12-31 08:00'],
])('on a Wednesday %s reads', (time, dayTime, brief, long, chat) => {
  const seconds = at(time).getTime() / 1000
  // Ten whole digits count as seconds, thirteen as milliseconds, so all four spellings must give
  // the same text.
  for (const one of [at(time), seconds, seconds * 1000, String(seconds * 1000)]) {
    expect(formatDayTime(one, wednesday)).toBe(dayTime)
    expect(formatBriefTime(one, {}, wednesday)).toBe(brief)
    expect(formatBriefTime(one, { brief: false }, wednesday)).toBe(long)
    expect(formatChatTime(one, false, wednesday)).toBe(chat)
  }
})

// The brief label asks for yesterday before the year, the chat label for year and week first. So
// 31 December seen from 1 January is 昨天 in one and a full date in the other.
it('keeps the order of its tests at the turn of weeks and years', () => {
  const newYear = at('2024-01-01T10:00:00')
  const eve = at('2023-12-31T08:30:00')
  expect(formatBriefTime(eve, {}, newYear)).toBe('昨天')
  expect(formatChatTime(eve, false, newYear)).toBe('2023-12-31 08:30')
  const sunday = at('2024-03-10T08:00:00')
  // With Monday as first day, Sunday the 10th belongs to the week before Wednesday the 13th.
  expect(formatBriefTime(sunday, { weekStartDay: 1 }, wednesday)).toBe('3-10')
  expect(formatChatTime(at('2024-03-09T20:00:00'), false, sunday)).toBe('3-9 20:00')
  expect(formatChatTime(sunday, true, wednesday)).toBe('周日')
})

it('writes dates by pattern and nothing for no time', () => {
  const time = at('2024-03-09T08:07:06')
  expect(formatTimestamp(time, 'yyyy-MM-dd-HH-mm-ss')).toBe('2024-03-09-08-07-06')
  // An unlisted pattern falls back to date and time with seconds.
  expect(formatTimestamp(time, 'MM/dd')).toBe('2024-03-09 08:07:06')
  expect(formatDateLabel(time)).toBe('2024/3/9 08:07')
  expect(formatShortDateTime(time, at('2025-01-01'))).toBe('2024-03-09 08:07')
  for (const none of [null, undefined, '', 0, '0', 'soon']) {
    const texts = [formatTimestamp, formatDayTime, formatBriefTime, formatChatTime].map(format =>
      format(none),
    )
    expect(texts).toEqual(['', '', '', ''])
  }
  expect(nextWholeHourSeconds(time)).toBe(at('2024-03-09T09:00:00').getTime() / 1000)
  expect(nextWholeHourSeconds(at('2024-03-09T23:00:00'))).toBe(at('2024-03-09T23:00:00').getTime() / 1000)
})
