import { expect, test } from 'vitest'
import { markdownOf } from './markdown'

const away = 'target="_blank" rel="noopener noreferrer"'

test.each([
  ['# 计划 **2.0**', '<h1>计划 <strong>2.0</strong></h1>'],
  ['- [ ] 备份\n- [x] 演练', '<ul>\n<li class="task">☐ 备份</li>\n<li class="task">☑ 演练</li>\n</ul>'],
  [
    '<img src=x onerror=alert(1)> & `<b>`',
    '<p>&lt;img src=x onerror=alert(1)&gt; &amp; <code>&lt;b&gt;</code></p>',
  ],
  [
    '[发布](http://localhost/a?b=1&c="2)',
    `<p><a href="http://localhost/a?b=1&amp;c=%222" ${away}>发布</a></p>`,
  ],
  ['[下文](#下文) [说明](说明.md), README.md', '<p><a>下文</a> <a>说明</a>, README.md</p>'],
  ['[x](javascript:alert(1))', '<p>[x](javascript:alert(1))</p>'],
  [
    '![图 "1"](http://localhost/1.png)',
    `<p><a href="http://localhost/1.png" ${away}>图 &quot;1&quot;</a></p>`,
  ],
])('shows %s', (text, markup) => {
  expect(markdownOf('MD', text)?.trim()).toBe(markup)
})

test('leaves other files, and what nobody could read, as they were written', () => {
  expect(markdownOf('txt', '# 1')).toBeUndefined()
  expect(markdownOf('md', '# 1\n'.repeat(60_000))).toBeUndefined()
})
