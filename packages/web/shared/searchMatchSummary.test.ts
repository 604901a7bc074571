import { expect, test } from 'vitest'
import { searchMatchSummary } from './searchMatchSummary'

const text = (extend?: unknown) => JSON.stringify({ content: '原文', extend })

test.each<[string, number, string]>([
  ['[文件]周报', 4, ''],
  ['[图片]', 8, ''],
  ['[日程]周报', 2, text({ from_type: 25, extend_type: 'businessMessage' })],
  ['[会议]周报', 18, text(JSON.stringify({ from_type: '1002' }))],
  ['[链接]周报', 2, text({ extend_type: 'shareMessage' })],
  ['周报', 2, text({ extend_type: 'constructor' })],
  ['周报', 2, '不是 JSON'],
  ['周报', 9, ''],
])('sums a hit up as %s', (summary, contentType, content) => {
  expect(searchMatchSummary({ contentType, content, matchText: '周报' })).toBe(summary)
})
