import { expect, it } from 'vitest'
import { formatDate } from './formatDate'

it.each([
  ['YYYY-MM-DD HH:MM:SS', '2026-03-04 05:06:07'],
  ['YYYYMMDD_DD', '20260304_DD'],
])('writes %s', (pattern, text) => {
  expect(formatDate(new Date(2026, 2, 4, 5, 6, 7), pattern)).toBe(text)
})
