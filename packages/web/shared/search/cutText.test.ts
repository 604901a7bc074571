import { expect, test } from 'vitest'
import { excerptOf } from './cutText'

test.each([
  ['if a<b 研发&测试', '测试', ['if a<b 研发&', '测试', '']],
  [`${'一'.repeat(20)}词后`, '词', ['一'.repeat(20), '词', '后']],
  [`${'一'.repeat(21)}词后`, '词', ['...一一一一一', '词', '后']],
  ['Word', 'word', ['Word', '', '']],
])('cuts %s at %s', (text, keyword, pieces) => {
  expect(excerptOf(text, keyword)).toEqual(pieces)
})
