/*
 * Runs the text helpers through one table of name, arguments and expected result, so a further
 * case is one more row. A lookup that the table cannot express and the spelling of names have
 * tests of their own.
 */
import { expect, it } from 'vitest'
import { toPinyin } from './pinyin'
import * as text from './text'

const functions = { ...text }

/**
 * `&amp;lt;` becomes `&lt;` and no more, because a replacement is not searched again, while
 * `%2525` goes through `%25` to `%` and stops there, as that is no valid code. The 50,000 digits
 * before an `x` must be refused without trying every way to split them.
 */
const cases: [keyof typeof text, unknown[], unknown][] = [
  ['decodeEntities', ['&amp;lt; &LT&#39;&nbsp;&quot;'], '&lt; <\' "'],
  ['decodeEntities', [7], 7],
  ['htmlEscape', [`<a b="1">&'`], '&#60;a b=&#34;1&#34;&#62;&#38;&#39;'],
  [
    'highlightText',
    ['<b title="ab">ab ab</b>', [{ text: 'ab', color: 'red' }]],
    '<b title="ab"><i class="highlight-text" style="color: red">ab</i> ab</b>',
  ],
  ['highlightText', ['ab', [{ text: 'ab', color: 'red" onclick="x' }]], 'ab'],
  ['joinWords', ['Meeting code', '123', ', or click'], 'Meeting code 123, or click'],
  ['joinWords', ['会议号', '123', '，或点击'], '会议号123，或点击'],
  ['isPhoneNumber', ['138 0000 1001'], true],
  ['isPhoneNumber', ['-010/ --8888'], true],
  ['isPhoneNumber', ['12'], false],
  ['isPhoneNumber', ['1-2-3-4'], false],
  ['isPhoneNumber', ['138-'], false],
  ['isPhoneNumber', [`${'1'.repeat(50_000)}x`], false],
  ['isEmail', ['a.b_c@x-y.Example.com'], true],
  ['isEmail', [`${'a'.repeat(25)}@x.com`], false],
  ['isEmail', ['a@x.c0m'], false],
  ['formatPhoneNumber', ['138-0000-1001'], '138 0000 1001'],
  ['formatPhoneNumber', ['12345'], '123 45'],
  ['groupPhoneDigits', [123456789], '123 456 789'],
  ['groupPhoneDigits', ['12345'], '12345'],
  ['groupPhoneDigits', [undefined], ''],
  ['getFileExtension', ['a.tar.GZ'], 'gz'],
  ['getFileExtension', ['a.'], ''],
  ['getFileExtension', ['README'], ''],
  ['matchesExtension', ['PNG', ['png']], true],
  ['matchesExtension', [undefined, ['']], false],
  ['decodeUriFully', ['%2525'], '%'],
  ['decodeUriFully', ['a%'], 'a%'],
  ['parseUrlQuery', ['x://y?a=1&a=%E5%BC%A0+=#/z?b=2'], { a: '张+=', b: '2' }],
]

it.each(cases)('%s(%j)', (name, values, expected) => {
  const result = (functions[name] as (...values: unknown[]) => unknown)(...values)
  // `parseUrlQuery` gives an object without a prototype; its fields are compared as a plain copy.
  expect(result && typeof result === 'object' ? { ...result } : result).toEqual(expected)
})

it('reads no query name that nobody wrote', () => {
  // On an ordinary object this would find the inherited `Object` function.
  expect(text.parseUrlQuery('x').constructor).toBeUndefined()
})

it('spells names', () => {
  // As a surname 单 reads shan, not dan.
  expect(toPinyin('单雄信 Li2', { surname: true })).toBe('shan xiong xin li 2')
  expect(toPinyin(' ')).toBe('')
})
