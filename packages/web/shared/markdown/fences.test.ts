import { expect, test } from 'vitest'
import { hasUnsupportedFormat, normalizeMarkdownFences } from './fences'

const table = '| 系统 | 结果 |\n| --- | --- |\n| macOS | 通过 |'
const fenced = (language: string, text: string) => `\`\`\`${language}\n${text}\n\`\`\``
const code = fenced('ts', 'go()\n// - 完')

test.each([
  ['a table in a block without a language', fenced('', table), table],
  [
    'an indented table among sentences',
    `看：\n${fenced('md', `  ${table.replaceAll('\n', '\n  ')}`)}\n完`,
    `看：\n\n${table}\n\n完`,
  ],
  ['two blocks in a row', `${fenced('markdown', '# 一')}\n${fenced('markdown', '# 二')}`, '# 一\n\n# 二'],
  ['a table that is meant as code', fenced('sql', table), fenced('sql', table)],
  ['plain sentences', fenced('markdown', '只是一句话'), fenced('markdown', '只是一句话')],
  ['a fence left over behind a list', '- 一\n- 二\n```', '- 一\n- 二'],
  ['the same behind a sentence', '一句话\n```', '一句话\n```'],
  ['a block that is open', '看：\n```js\n- 一', '看：\n```js\n- 一'],
  ['code that ends like a list, and the text behind it', `${code}\n之后`, `${code}\n之后`],
  ['a longer fence around a shorter one', '````md\n```\n# 一\n```\n````', '```\n# 一\n```'],
])('what wraps no code is unwrapped: %s', (_case, text, expected) => {
  expect(normalizeMarkdownFences(text)).toBe(expected)
})

test('blocks for the page of the agent are known', () => {
  expect(hasUnsupportedFormat(fenced('echarts', '{}'))).toBe(true)
  expect(hasUnsupportedFormat('讲讲 echarts')).toBe(false)
})
