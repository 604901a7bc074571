/*
 * Checks how a message as given becomes a database row, with `1001` as the signed-in member. One
 * test compares a whole row; the tables of cases after it vary one matter each: who may see the
 * message and whether it mentions the user. The last test looks for an access token in the stored
 * content.
 */
import { expect, test } from 'vitest'
import { changeToMsg } from './changeToMsg'
import type { MessageRecord } from './records'

const row = (message: Partial<MessageRecord>) => changeToMsg({ id: 'm1', ...message }, '1001')

// Covers the fallbacks too: `ts` is filled from `dateline`, `mucid` from `oppositeId` and
// `revoker` from `revokeUser`. `senderId` cut at its first dot wins over `sender`, null becomes an
// empty text, and `from` has no column.
test('a message becomes a whole row', () => {
  expect(
    row({
      type: 'groupchat',
      content: { content: '你好' },
      contentType: '2',
      oppositeId: 'g1',
      matchText: '你好',
      dateline: 1.7e12,
      sessionVersion: 7,
      sender: 'ignored',
      senderId: '1002.zeq.drumlet@im.example/pc',
      revokeUser: '1003.zeq.drumlet',
      receiver: null,
      from: 'g1@conference.im.example/1002',
    }),
  ).toEqual({
    id: 'm1',
    type: 'groupchat',
    content: '{"content":"你好"}',
    contentType: 2,
    oppositeId: 'g1',
    matchText: '你好',
    ts: 1.7e12,
    dateline: 1.7e12,
    sessionVersion: 7,
    sender: '1002',
    senderId: '1002.zeq.drumlet@im.example/pc',
    packetId: '',
    mucid: 'g1',
    receiver: '',
    read: 0,
    revoker: '1003.zeq.drumlet',
    sendState: '',
    isLargeText: 0,
    largeTextContent: '',
    largeTextUrl: '',
    visibles: '',
    isVisible: '2',
    atMe: 0,
  })
})

test.each([
  ['everybody without a list', undefined, '', '2'],
  ['everybody with an empty list', [], '', '2'],
  ['everybody with an empty list as text', '[]', '', '2'],
  ['the user in the list', ['1002', 1001], '["1002",1001]', '2'],
  ['others alone', '["1002"]', '["1002"]', '1'],
  ['nobody when the list cannot be read', 'broken', 'broken', '1'],
  ['nobody when it is no list', { 1001: true }, '', '1'],
])('a message is seen by %s', (_, visibles, stored, isVisible) => {
  // A `visibleType` of 0 keeps the content from opening the message to all, so the list alone
  // decides.
  const content = '{"content":"x","supply":{"visibleType":0}}'
  expect(row({ visibles, content })).toMatchObject({ visibles: stored, isVisible })
})

test('a message for others that shows itself to all is seen', () => {
  const content = '{"supply":{"visibleType":1}}'
  expect(row({ visibles: ['1002'], content })).toMatchObject({ visibles: '["1002"]', isVisible: '2' })
})

// Columns: the parsed content, its type, the sender and the expected `atMe`. "atuser 1001" in
// words passes the quick text search but has no `atuser` list once parsed; the user's own mention
// of everybody does not count.
test.each([
  ['the user', { atuser: ['1001'] }, 2, '1002', 1],
  ['everybody on a card', { atuser: ['im_atall'] }, 18, '1002', 1],
  ['somebody else', { atuser: ['1003'] }, 2, '1002', 0],
  ['nobody but in words', { content: 'atuser 1001' }, 2, '1002', 0],
  ['everybody, by the user', { atuser: ['im_atall'] }, 2, '1001', 0],
  ['the user beside a file', { atuser: ['1001'] }, 4, '1002', 0],
])('a message that mentions %s', (_, body, contentType, sender, atMe) => {
  expect(row({ content: JSON.stringify(body), contentType, sender }).atMe).toBe(atMe)
})

test('the access token in a message to a robot is not stored', () => {
  // The token stands twice in the content: in `robotBusiness` itself and in the JSON text of
  // `extend`. Both have to go, whether the content comes as an object or as text.
  const extend = JSON.stringify({ robotBusiness: { vlt_access_token: 'secret', robot: 'r1' } })
  const content = { content: '你好', robotBusiness: { vlt_access_token: 'secret', robot: 'r1' }, extend }
  for (const given of [content, JSON.stringify(content)]) {
    const stored = row({ content: given }).content
    expect(stored).not.toContain('secret')
    expect(JSON.parse(stored)).toMatchObject({ content: '你好', robotBusiness: { robot: 'r1' } })
  }
})
