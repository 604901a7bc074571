/*
 * Checks that a meeting's number is found among dates, times, links and phone numbers, and that
 * dates or five digits alone give nothing.
 */
import { expect, test } from 'vitest'
import { codeIn } from './codeIn'

test.each([
  ['123-456-789', '123-456-789'],
  ['会议时间：2026-12-28 14:00-15:00 (GMT+08:00)\n腾讯会议：987 654 321', '987 654 321'],
  ['2026-12-28 09:30 周例会\nhttps://meeting.example/dm/5556667778\n会议号：1234567890', '1234567890'],
  ['联系人 13800001001，会议号 321-654-987', '321-654-987'],
  ['2026-12-28 至 2026-12-30', undefined],
  ['12345', undefined],
])('the number of a meeting in %j is %s', (text, code) => expect(codeIn(text)).toBe(code))
