import { afterEach, expect, test } from 'vitest'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { ownMarkup } from '#common/xssFilter'
import { EXPRESSION_IMAGES, PANEL_EXPRESSIONS } from './expressions'
import { URL_PATTERN, messageTextToHtml } from './messageTextToHtml'
import { langFilter } from './preview'

/** What the page makes of the markup: "{link → target}", "{smile}" for an expression, "*word*" for the keyword. */
function shown(markup: string) {
  const box = document.createElement('div')
  box.innerHTML = ownMarkup(markup)
  for (const element of box.querySelectorAll<HTMLElement>('[data-href], img, .highlight')) {
    const { href, text } = element.dataset
    const words = element.textContent
    element.replaceWith(text ? `{${text}}` : href === undefined ? `*${words}*` : `{${words} → ${href}}`)
  }
  expect(box.children).toHaveLength(0)
  return box.textContent
}

test.each([
  ['见 http://a.com/x?a=1&b=2 。', '见 {http://a.com/x?a=1&b=2 → http://a.com/x?a=1&b=2} 。'],
  ['http://a.com/?x&lt', '{http://a.com/?x&lt → http://a.com/?x&lt}'],
  ['点www.korvane.com看', '点{www.korvane.com → http://www.korvane.com}看'],
  ['www.some.museum', '{www.some.muse → http://www.some.muse}um'],
  ['见http://a.com.', '见{http://a.com → http://a.com}.'],
  ['见http://a.com/b.', '见{http://a.com/b. → http://a.com/b.}'],
  ['http://a.com/b(c)', '{http://a.com/b → http://a.com/b}(c)'],
  ['HTTPS://A.com:8080', '{HTTPS://A.com:8080 → https://A.com:8080}'],
  ['http://10.0.0.1/a', '{http://10.0.0.1/a → http://10.0.0.1/a}'],
  ['http://localhost', 'http://localhost'],
  ['<b>1 & 2</b> "\'', '<b>1 & 2</b> "\''],
  ['[微笑][ok][OK][某词]', '{[微笑]}[ok]{[OK]}[某词]'],
])('shows %s', (text, result) => {
  expect(shown(messageTextToHtml(text))).toBe(result)
})

test('marks the first number when asked to', () => {
  const marked = (text: string) => shown(messageTextToHtml(text, false, '', false, { highlightNum: true }))
  expect(marked('会议号 123456789，电话 987654321')).toBe('会议号 {123456789 → 123456789}，电话 987654321')
  expect(marked('+86 138 00001111')).toBe('{+86 138 00001111 → +86 138 00001111}')
  expect(marked('http://a.com/1234567 和 1234567')).toContain('和 {1234567 → 1234567}')
  for (const text of ['2024-01-15', '1234567890123456', '123456']) expect(marked(text)).toBe(text)
  expect(shown(messageTextToHtml('[微笑] 1234567 www.a.com', true))).toBe('{[微笑]} 1234567 www.a.com')
  expect(shown(messageTextToHtml('[微笑] www.a.com', false, '', true))).toBe(
    '[微笑] {www.a.com → http://www.a.com}',
  )
})

test('marks the keyword in what the user reads, and nowhere else', () => {
  const found = (text: string, keyword: string) => shown(messageTextToHtml(text, false, keyword))
  expect(found('Korvane 在 http://korvane.com/[微笑]', 'korvane')).toBe(
    '*Korvane* 在 {http://korvane.com/ → http://korvane.com/}{[微笑]}',
  )
  expect(found('a&b 38 (x)', '38')).toBe('a&b *38* (x)')
  expect(found('a&b', '&')).toBe('a*&*b')
  const attack = 'http://a.com/</a></a>x<img/src=x onerror=alert(1)>'
  expect(messageTextToHtml(attack, false, 'x')).not.toContain('<img')
})

test('gives back what is no text to show', () => {
  expect(['', null, undefined, 0].map(text => messageTextToHtml(text))).toEqual(['', null, undefined, 0])
  expect(messageTextToHtml(5)).toBe('5')
})

test('knows all expressions, in the order of the panel', () => {
  const codes = Object.keys(EXPRESSION_IMAGES)
  expect([codes.length, Object.keys(PANEL_EXPRESSIONS).length]).toEqual([196, 163])
  expect(codes.slice(33)).toEqual(Object.keys(PANEL_EXPRESSIONS))
  expect(codes.filter(code => !EXPRESSION_IMAGES[code])).toEqual([])
})

test('finds addresses in a text, and soon knows when there is none', () => {
  expect('见 www.a.com 和 ftp://b.cn/c'.match(URL_PATTERN)).toEqual(['www.a.com', 'ftp://b.cn/c'])
  expect('www.1'.repeat(50_000).match(URL_PATTERN)).toBeNull()
})

afterEach(() => vuexBridge.connect())

test('names expressions in the language of the user', () => {
  vuexBridge.connect({ ...emptyStore, language: { 微笑: 'Smile', '[哈哈]': '[Haha]' } })
  expect(langFilter('好 [微笑] [哈哈] [其他]')).toBe('好 [Smile] [Haha] [其他]')
})
