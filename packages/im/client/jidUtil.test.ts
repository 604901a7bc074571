import { expect, test } from 'vitest'
import { JSJaCJID } from './jid'
import { KWIMJIDUtil } from './jidUtil'

const own = '1001.a1.e1@im'
const util = new KWIMJIDUtil({ appkey: () => '.a1.e1', domain: () => 'im', ownBareJID: () => own })

test('ids, nodes and addresses turn into each other', () => {
  for (const value of ['1001', 1001, '1001.a1.e1', '1001.a1.e1@conference.im/2002.a1.e1']) {
    expect(util.getNode(value)).toBe('1001.a1.e1')
  }
  const cases: [unknown, unknown][] = [
    [util.getNode(''), undefined],
    [util.getID(`${own}/pc-v2.8`), '1001'],
    [util.getID('.a1.e1'), '.a1.e1'],
    [util.getID(''), null],
    [util.buildUserJID('1001.a1.e1', 'pc'), `${own}/pc`],
    [util.buildUserJID(own, 'pc'), own],
    [util.buildUserJID(' '), null],
    [util.buildChatGroupJID('g.a1.e1'), 'g.a1.e1@conference.im'],
    [util.buildChatGroupJID('g@x', '1001'), 'g@x/1001.a1.e1'],
    [util.buildPubAccountJID('ipa_1.a1.e1'), 'ipa_1.a1.e1@pubaccount.im'],
    [util.buildAnotherPubAccountJID('news'), 'news@im'],
    [util.getResource('g@conference.im/a/b'), 'a/b'],
    [util.getResource('g@conference.im'), null],
    [util.getDomain('g@conference.im/a'), 'conference.im/a'],
    [util.getDomain('g'), null],
    [util.getBareJID('2002.a1.e1@im/pc'), '2002.a1.e1@im'],
    [util.getBareJID({ jid: new JSJaCJID(`${own}/pc`) }), `${own}/pc`],
  ]
  for (const [actual, expected] of cases) expect(actual).toBe(expected)
})

test('the domain tells the kind of conversation', () => {
  expect(
    ['1001', own, 'g@conference.im/x', 'p@pubaccount.im', ''].map(address => util.getChatTypeByJid(address)),
  ).toEqual(['chat', 'chat', 'groupchat', 'pubaccount', undefined])
})

test.each([
  [() => util.getNode(' '), `" " Can't be Number Or Empty!`],
  [() => util.getNode('@im'), `"@im" Can't start with  "@"!`],
  [() => util.getNode('.a1'), `".a1" Can't start with "."!`],
  [() => util.getBareJID(''), 'invalid jid: '],
  [() => new JSJaCJID('1001@'), 'domain name missing'],
  [() => new JSJaCJID('10 01@im'), 'forbidden char in nodename:  '],
])('what cannot be an address is refused: %s', (build, message) => {
  expect(build).toThrow(expect.objectContaining({ message }))
})

test('an address has its parts, and is the same person on every device', () => {
  const jid = new JSJaCJID(`${own}/pc`)
  expect([jid.getNode(), jid.getDomain(), jid.getResource(), jid.getBareJID()]).toEqual([
    '1001.a1.e1',
    'im',
    'pc',
    own,
  ])
  const copy = jid.clone().removeResource()
  expect([copy.toString(), jid.toString(), new JSJaCJID('im').toString()]).toEqual([own, `${own}/pc`, 'im'])
  expect([jid.isEntity(copy), jid.isEntity('2002.a1.e1@im')]).toEqual([true, false])
})
