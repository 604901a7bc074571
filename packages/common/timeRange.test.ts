/*
 * Pins the ranges to a fixed morning, so that their starts and ends come out as known dates, and
 * checks which times count as inside.
 */
import { expect, test } from 'vitest'
import { formatDateRange, getTimeRange, isInTimeRange } from './timeRange'

const now = new Date(2025, 2, 14, 9)

test.each([
  ['oneWeek', '2025-03-07 至 2025-03-14'],
  ['oneMonth', '2025-02-12 至 2025-03-14'],
  ['lastYearToNow', '2024-01-01 至 2025-03-14'],
])('%s reaches to the end of today', (preset, text) => {
  const range = getTimeRange(preset, now)
  expect(formatDateRange(range)).toBe(text)
  expect(range.endTime).toBe(new Date(2025, 2, 15).getTime() - 1)
})

test('a name that is no range has no times', () => {
  expect(getTimeRange('constructor', now)).toEqual({ startTime: '', endTime: '' })
})

// Two given ends both count as inside; with a start alone, 20 itself does not. A missing or empty
// start lets everything through, even 40 with an end of 20.
test.each([
  [{ startTime: 20, endTime: 30 }, 0, [20, 30]],
  [{ startTime: 20, endTime: '30' }, 10, [10, 20, 30, 40]],
  [{ startTime: 20 }, 0, [30, 40]],
  [{ startTime: '', endTime: '' }, 0, [10, 20, 30, 40]],
  [{ endTime: 20 }, 0, [10, 20, 30, 40]],
])('of the range %j, %i to spare, are %j', (range, tolerance, expected) => {
  expect([10, 20, 30, 40].filter(time => isInTimeRange(time, range, tolerance))).toEqual(expected)
})
