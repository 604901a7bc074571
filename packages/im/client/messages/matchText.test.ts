import { afterEach, expect, test } from 'vitest'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { getMatchText } from './matchText'

afterEach(() => vuexBridge.connect())

const card = (customData: unknown) => ({
  content: '[卡片]',
  extend: JSON.stringify({ extend_type: 'universalMessage', customData }),
})
const zone = [
  { type: 'textView', data: { text: 'a', i18n: { en_US: 'A' } } },
  { type: 'linkView', data: { showText: 'b' } },
  { type: 'imageView', data: { text: 'no' } },
  { type: 'multiLinkView', multiData: [{ showText: 'c' }, { i18n: { en_US: 'D' }, showText: 'd' }] },
]

test.each([
  ['a text', 2, { content: '你好' }, '你好'],
  ['a text with a broken extension', 2, { content: '你好', extend: '{' }, '你好'],
  ['an AI answer', 2, { content: 'x', extend: '{"responses":[{"data":{"text":"答"}}]}' }, '答'],
  ['a card with a digest', 18, card({ digestText: 'x', digestI18n: '{"en_US":"y"}' }), 'y'],
  [
    'a card in another language',
    18,
    card(JSON.stringify({ digestText: 'x', digestI18n: { ja_JP: 'z' } })),
    'x',
  ],
  ['a card in lines', 18, card({ contentZone: zone }), 'A\nb\nc\nD\n'],
  ['a broken card', 18, card('{'), ''],
  ['a file', 4, { content: { name: 'a.txt' } }, 'a.txt'],
  ['a shared file', 17, { content: { name: 'b.txt' } }, 'b.txt'],
  ['a merged forward', 15, { content: '', title: '聊天记录' }, '聊天记录'],
  ['an article', 16, { content: { title: encodeURIComponent('标题') } }, '标题'],
  ['an article with a wrong title', 16, { title: '100%' }, ''],
  ['articles', 32, { content: [{ title: 'a%20b' }, {}, { title: 'c' }] }, 'a b\n\nc'],
  ['a place', 128, { content: { address: '长安街' } }, '长安街\n'],
  ['an image', 8, { content: { name: 'a.png' } }, ''],
])('%s is found by what it says', (_, contentType, data, expected) => {
  vuexBridge.connect({ ...emptyStore, language: { alias: 'en_US' } })
  expect(getMatchText({ dateline: 0, content: undefined, ...data, contentType })).toBe(expected)
})
