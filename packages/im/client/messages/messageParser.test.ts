import { beforeAll, expect, test } from 'vitest'
import { cardOf } from '../cards'
import { createTestClient, type TestClient } from '../testing/testClient'
import type { WireMessage } from '../types'

let client: TestClient
beforeAll(() => {
  client = createTestClient()
  client.login()
})

const user = (id: string, device = 'pc-v2.8') => `${id}.zeq.drumlet@im.test/${device}`
const group = 'g1.zeq.drumlet@conference.im.test'
const account = 'ipa_7.zeq.drumlet@pubaccount.im.test'
const parse = (packet: WireMessage) => client.chat.parseMessageBody(packet)
const text = { content: '{"content":"你好"}', contentType: 2 }

test('a message of a person says the same over the wire, in history and from the local table', () => {
  const common = { ...text, sessionVersion: 7, ts: 1000 }
  const expected = {
    id: 'm1',
    type: 'chat',
    from: '2003',
    to: '1001',
    dateline: 1000,
    sessionVersion: 7,
    deleteMsg: false,
    data: {
      content: '你好',
      contentType: 2,
      dateline: 1000,
      receipt: { id: 'm1', type: 'chat', sessionVersion: 7 },
    },
  }
  const wire = parse({ ...common, id: 'm1', from: user('2003', 'mobile'), to: user('1001') })
  expect(wire).toMatchObject({ ...expected, resource: 'mobile' })
  expect(wire?.data.receipt?.to).toBe(user('2003', 'mobile'))
  const item = { ...common, packetId: 'm1', sender: '2003.zeq.drumlet', receiver: user('1001') }
  expect(parse(item)).toMatchObject(expected)
  const row = { ...common, id: 'm1', sender: '2003', senderId: user('2003', 'mobile'), receiver: '' }
  expect(parse({ ...row, isLargeText: 0, visibles: '' })).toMatchObject({ ...expected, resource: 'mobile' })
})

test.each([
  ['wire message of a group', { from: `${group}/2003.zeq.drumlet` }, 'g1', '2003'],
  ['history item of a group', { mucid: group, sender: '2003.zeq.drumlet' }, 'g1', '2003'],
  ['message of an account', { from: account }, 'ipa_7', ''],
  ['message to an account', { from: `${account}/1001.zeq.drumlet` }, 'ipa_7', '1001'],
])('a %s names its room and its writer', (_, addresses, room, roster) => {
  const message = parse({ ...text, id: 'm1', ...addresses })
  expect(message).toMatchObject({ from: { room, roster, revokeUser: null }, to: '1001' })
  expect(message?.type).toBe(room === 'g1' ? 'groupchat' : 'pubaccount')
  expect(Boolean(message?.data.receipt)).toBe(roster !== '1001')
})

test('an own message asks for a receipt only when the server does', () => {
  const own = { ...text, id: 'm1', from: user('1001', 'mobile'), to: user('2003') }
  expect(parse(own)).toMatchObject({ from: '1001', to: '2003', resource: 'mobile' })
  expect(parse(own)?.data.receipt).toBeUndefined()
  expect(parse({ ...own, receipts: true })?.data.receipt).toMatchObject({ id: 'm1' })
})

const file = { path: 'f1', name: 'a.txt' }
test.each([
  ['plain text', 2, '你好', '你好'],
  ['a typed number', 2, '0', '0'],
  ['a typed list', 2, '[1]', '[1]'],
  ['a typed record', 2, '{"a":1}', '{"a":1}'],
  ['digits in a body', 2, '{"content":"12"}', '12'],
  ['a text that is JSON', 2, '{"content":"{}"}', '{}'],
  ['a card', 18, '{"content":"{}"}', '{}'],
  ['a file', 4, JSON.stringify({ content: file }), { ...file, attachId: 'f1', size: 0 }],
  [
    'a file as text',
    4,
    JSON.stringify({ content: JSON.stringify(file) }),
    { ...file, attachId: 'f1', size: 0 },
  ],
  ['a body without content', 32, '[{"title":"a"}]', [{ title: 'a' }]],
  ['a body that was decoded before', 2, { content: 'x' }, 'x'],
])('reads %s', (_, contentType, content, expected) => {
  expect(parse({ id: 'm1', from: user('2003'), contentType, content })?.data.content).toEqual(expected)
})

test('keeps the other fields of a body, and who may see the message', () => {
  const body = { content: 'x', contentType: 99, atuser: ['1001'], extend: '{"a":1}' }
  const message = { id: 'm1', from: `${group}/2003`, contentType: 2, content: JSON.stringify(body) }
  expect(parse(message)?.data).toMatchObject({ ...body, contentType: 2 })
  const visiblesOf = (visibles: unknown) => parse({ ...message, visibles: visibles as string })?.data.visibles
  expect([['1'], '["1"]', [], '[]', '', 'broken'].map(visiblesOf)).toEqual([
    ['1'],
    ['1'],
    undefined,
    undefined,
    undefined,
    [],
  ])
})

test('finds where the whole of a long text lies', () => {
  const extend = (completeContent: object) => JSON.stringify({ extend: JSON.stringify({ completeContent }) })
  const large = (content: string, row: WireMessage = {}) => {
    const message = parse({ id: 'm1', from: user('2003'), contentType: 2, content, ...row })
    return [message?.isLargeText, message?.largeTextUrl, message?.largeTextContent]
  }
  expect(large(extend({ enable: true, url: 'f1' }))).toEqual([1, 'f1', undefined])
  expect(large(extend({ enable: false, url: 'f1' }))).toEqual([0, 'f1', undefined])
  expect(large(extend({ enable: true, url: 'f1' }), { isLargeText: 0 })).toEqual([0, '', ''])
  expect(large('{"content":"x"}', { largeTextUrl: 'f2', isLargeText: 1 })).toEqual([1, 'f2', ''])
  expect(large('{"content":"x","extend":"broken"}')).toEqual([undefined, undefined, undefined])
})

test('reads the children of a merged forward, and nothing from an empty message', () => {
  const children = [
    { id: 'c1', contentType: 2, content: '12', from: user('2003') },
    { id: 'c2', contentType: 2, content: '', from: user('2003') },
    { id: 'c3', contentType: 2, content: 'b', from: `${group}/2004.zeq.drumlet` },
  ]
  const content = JSON.stringify({ content: '2003: 12', title: 't', messages: [null, ...children] })
  expect(parse({ id: 'm1', from: user('2003'), contentType: 15, content })?.messages).toMatchObject([
    { id: 'c1', from: '2003', data: { content: '12' } },
    { id: 'c3', from: { room: 'g1', roster: '2004' } },
  ])
  expect(parse({ id: 'm1', from: user('2003') })).toBeUndefined()
  // its words are gone, and that it was taken back still shows
  const takenBack = { id: 'm1', from: user('2003'), contentType: 13, content: '' }
  expect(parse(takenBack)?.data).toMatchObject({ content: '', contentType: 13 })
  expect(client.lines.at(-1)).toMatchObject({ level: 'info', message: 'ParseMessageBodyError: 消息格式异常' })
})

test('of each text of an absurdly long card the beginning is kept, and a picture in it as a whole', () => {
  const picture = `![图](data:image/png;base64,${'A'.repeat(300_000)})`
  const texts = [`甲${picture}乙`, '长'.repeat(300_000), `${picture.repeat(9)}丙`]
  const read = (...views: string[]) => {
    const contentZone = views.map(view => ({ type: 'markdownView', data: { text: view } }))
    const extend = JSON.stringify({ extend_type: 'universalMessage', customData: { contentZone } })
    const content = JSON.stringify({ content: '[卡片]', extend })
    const card = cardOf(parse({ id: 'm1', contentType: 18, content, from: user('2003') })?.data.extend)
    return card?.contentZone?.map(({ data }) => String(data.text))
  }
  expect(read(texts[0]!)).toEqual([texts[0]])
  expect(read(texts[0]!, texts[1]!)).toEqual([texts[0], expect.stringMatching(/^长{100000}…$/)])
  expect(read(...texts)).toEqual([
    '甲![图]()乙',
    expect.stringMatching(/^长{20000}…$/),
    `${'![图]()'.repeat(9)}丙`,
  ])
})

test('of an absurdly long message the beginning is kept, and a file ends as its name does', () => {
  const content = JSON.stringify({ content: '长'.repeat(2_000_000) })
  const message = parse({ ...text, id: 'm1', content, from: user('2003') })
  expect(String(message?.data.content)).toMatch(/^长{100000}…$/)

  const nested = `{"content":${'['.repeat(9000)}${']'.repeat(9000)}}`
  expect(parse({ ...text, id: 'm4', content: nested, from: user('2003') })?.data.content).toBe(nested)

  // many long messages that were sent on together stay whole
  const long = { id: 'c', contentType: 2, content: '长'.repeat(5000), from: user('2003') }
  const record = JSON.stringify({ content: '…', messages: Array.from({ length: 150 }, () => long) })
  const together = parse({ id: 'm3', contentType: 15, content: record, from: user('2003') })
  expect(together?.messages).toHaveLength(150)

  const file = JSON.stringify({ content: { name: 'Rechnung_\u202Efdp.exe', path: 'p' } })
  const sent = parse({ id: 'm2', contentType: 4, content: file, from: user('2003') })
  expect(sent?.data.content).toMatchObject({ name: 'Rechnung_fdp.exe' })
})
