import { beforeEach, describe, expect, test } from 'vitest'
import { KWIMCache } from '..'
import { IMMessage } from '../messages/message'
import { createTestCache } from '../testing/testCache'
import type { DigestUpdate, MessageUpdate } from '../types'
import type { IMDigest } from './digest'

let world: ReturnType<typeof createTestCache>
beforeEach(() => {
  world = createTestCache()
  const rosters = KWIMCache.getRosterManager()
  rosters.updateCache({ id: '1002', name: '王小美', loadedInfo: true })
  rosters.updateCache({ id: '1003', name: '李四', loadedInfo: true })
  KWIMCache.getGroupManager().updateCache({ id: 'g1', name: '销售部' })
})

const update = (given: DigestUpdate) =>
  KWIMCache.getDigestManager().updateCache({ id: '1002', type: 'chat', ...given }) as IMDigest
const inGroup = (given: DigestUpdate) => update({ id: 'g1', type: 'groupchat', ...given })

type Data = NonNullable<IMMessage['data']>

/** Message n of 1002 to the user. */
const message = (n: number, data: Data = {}, given: MessageUpdate = {}) =>
  new IMMessage({
    id: `m${n}`,
    type: 'chat',
    from: '1002',
    to: '1001',
    sessionVersion: n,
    dateline: n * 1000,
    data: { content: `第${n}条`, contentType: 2, ...data },
    ...given,
  })
const groupMessage = (n: number, data: Data = {}, given: MessageUpdate = {}) =>
  message(n, data, { type: 'groupchat', from: { room: 'g1', roster: '1002' }, ...given })

describe('versions', () => {
  test('only grow, and end at the newest message', () => {
    update({ sessionVersion: 10, readedVersion: 4, contactReadedVersion: 20 })
    const entry = update({ sessionVersion: 8, readedVersion: 3, contactReadedVersion: null })
    expect(entry).toMatchObject({ sessionVersion: 10, readedVersion: 4, contactReadedVersion: 10 })
    expect(entry.unreadNum).toBe(6)
    expect(update({ readedVersion: 99 })).toMatchObject({ readedVersion: 10, unreadNum: 0 })
  })

  test('show the message before the newest one, when that was deleted and comes no more', () => {
    expect(update({ sessionVersion: 5, message: message(3) }).digest).toBe('第3条')
    expect(update({ message: message(2) }).digest).toBe('第3条')
    expect(update({ message: message(6) }).digest).toBe('第6条')
  })

  test('tell what is loaded, also while a message without a version is on its way', () => {
    update({ sessionVersion: 10, minVersion: 5, maxVersion: 10 })
    expect(update({ minVersion: 0, maxVersion: 0 })).toMatchObject({ minVersion: 5, msgNum: 6 })
    expect(update({ sessionVersion: 11, minVersion: 11, maxVersion: 11 })).toMatchObject({ msgNum: 7 })
    KWIMCache.getDigestManager().resetVersionCache('1002', 9, 9000)
    expect(update({})).toMatchObject({ minVersion: 9, maxVersion: 11, msgNum: 3 })
  })

  test('count hidden and revoked messages as long as they are unread', () => {
    const hidden = JSON.stringify({ m5: 5 })
    inGroup({ sessionVersion: 10, readedVersion: 3, unreadNotVisibleMsgIds: hidden })
    expect(inGroup({ revokeVersion: 6 }).unreadNum).toBe(5)
    expect(inGroup({ revokeVersion: 6 }).unreadNum).toBe(5)
    expect(inGroup({ unreadNotVisibleMsgIds: '{broken' }).unreadNum).toBe(5)
    expect(inGroup({}).lastRead()).toBe(3)
    expect(inGroup({ readedVersion: 8 }).unreadNum).toBe(2)
    inGroup({ readedVersion: 10 })
    expect(inGroup({ sessionVersion: 11, unreadNotVisibleMsgIds: { m5: 5 } }).unreadNum).toBe(1)
  })

  test('drop the hidden messages of a conversation that is read, in the table too', () => {
    inGroup({ sessionVersion: 2, readedVersion: 1, unreadNotVisibleMsgIds: { m2: 2 } })
    for (let time = 0; time < 3; time++) inGroup({ readedVersion: 2 })
    expect(world.callsOf('digest.updateDigestUnreadNotVisibleMsgIds')).toEqual([
      { room: 'g1', unreadNotVisibleMsgIds: {} },
    ])
  })

  test('mark mentions, followed people and urgent messages until they are read', () => {
    KWIMCache.getRosterManager().updateCache({ id: '1002', isFollow: true, strong: true })
    inGroup({ sessionVersion: 4, readedVersion: 4 })
    const entry = inGroup({ message: groupMessage(5, { atuser: ['im_atall'] }), urgentVersion: 5 })
    expect(entry).toMatchObject({ atVersion: 5, followVersion: 5, urgentVersion: 5 })
    expect(inGroup({ revokeVersion: 5, revoker: { id: '1002', sessionVersion: 5 } }).atVersion).toBe(0)
    expect(inGroup({ message: groupMessage(6, { atuser: ['1001'] }) }).atVersion).toBe(6)
    const read = inGroup({ readedVersion: 6, urgentVersion: 0 })
    expect(read).toMatchObject({ atVersion: 0, followVersion: 0, urgentVersion: 0 })
  })
})

describe('the newest message', () => {
  test('is shown, and an older or unsent one changes nothing', () => {
    update({ message: message(5) })
    const unsent = message(0, { content: '草稿' }, { id: 'unsent', dateline: 90_000 })
    expect(update({ message: unsent })).toMatchObject({ digest: '第5条', dateline: 5000, sortTime: 5000 })
    expect(update({ message: message(4) }).digest).toBe('第5条')
    expect(update({ message: message(6) })).toMatchObject({ digest: '第6条', sortTime: 6000 })
  })

  test('gives way to a draft or the phone in the order alone', () => {
    update({ message: message(5) })
    const draft = { dateline: 8000, content: 'x' }
    expect(update({ draft })).toMatchObject({ draft, sortTime: 8000, dateline: 5000 })
    expect(update({ mobileFocus: 7000 }).sortTime).toBe(8000)
    expect(update({ draft: undefined }).sortTime).toBe(7000)
  })

  test('of a group hides from those who may not see it', () => {
    const forOthers = { visibles: ['1003', '1004'] }
    expect(inGroup({ message: groupMessage(4, forOthers), readedVersion: 3 }).digest).toBe('')
    const entry = inGroup({ message: groupMessage(5, forOthers), lastVisibleMsg: groupMessage(3) })
    expect(entry).toMatchObject({ digest: '第3条', dateline: 3000, unreadNum: 0 })
    const announced = { supply: { visibleType: 1 } }
    expect(inGroup({ message: groupMessage(6, { ...forOthers, ...announced }) }).digest).toBe('不可见消息')
    const single = groupMessage(7, { visibles: ['1003'], ...announced })
    expect(inGroup({ message: single }).digest).toBe('该消息仅对李四可见')
  })

  test('that was deleted makes room for the one before', () => {
    update({ message: message(5) })
    const { id, type, from, to, data } = { id: 'm5', type: 'chat', from: '1002', to: '1001', data: {} }
    const lastMessage = { id, type, from, to, data, sessionVersion: 5, deleteMsg: 1 }
    expect(update({ lastMessage }).digest).toBe('第5条')
    expect(update({ removeMsg: message(4) })).toMatchObject({ digest: '第4条', dateline: 4000 })
  })

  test('keeps who wrote it, whom it answers and who took it back, until the next one', () => {
    const reply = { extend: { reply_message: { id: 'm1', from: '1003' } } }
    expect(inGroup({ message: groupMessage(5, reply) })).toMatchObject({
      talker: { id: '1002', sessionVersion: 5, roster: { name: '王小美' } },
      replyer: { id: '1003', sessionVersion: 5 },
    })
    const revoked = inGroup({ revoker: { id: '1003', sessionVersion: 5, sender: '1002' } })
    expect(revoked).toMatchObject({
      digest: '李四撤回了一条消息',
      revoker: { id: '1003', sessionVersion: 5, sender: { id: '1002' } },
      message: { revoker: { id: '1003' }, data: { contentType: 13 } },
    })
    const gone = { talker: undefined, replyer: undefined, revoker: undefined, message: undefined }
    expect(inGroup({ sessionVersion: 6 })).toMatchObject(gone)
  })

  test('may be a card that is sent anew under its id', () => {
    const card = (content: string) =>
      message(5, { content, contentType: 18, extend: { extend_type: 'universalMessage' } })
    update({ message: card('待审批') })
    expect(update({ lastMessage: { ...card('已同意'), from: '1002', to: '1001' } as never }).digest).toBe(
      '已同意',
    )
  })
})

test('finds the other side of every kind of conversation', () => {
  const entry = (id: string, type?: string) => update({ id, type })
  expect(entry('1002').from).toBe(KWIMCache.getRosterManager().get('1002'))
  expect(entry('g1', 'groupchat').from).toBe(KWIMCache.getGroupManager().get('g1'))
  expect(entry('p1', 'pubaccount').from).toBe(KWIMCache.getPubAccountManager().get('p1'))
  expect(entry('1001')).toMatchObject({
    isAssistant: true,
    from: KWIMCache.getAssistantManager().get('1001'),
  })
})

const record = (extend: Record<string, unknown>, content: unknown = '原文') => ({
  contentType: 2,
  content,
  extend,
})
const cardOf = (customData: unknown, content = '原文') =>
  record({ extend_type: 'robotMessage', customData }, content)
const zone = [
  { type: 'textView', data: { text: 'a', i18n: { 'zh-CN': '甲' } } },
  { type: 'image' },
  { type: 'multiLinkView', multiData: [{ showText: '乙' }, { i18n: { 'zh-CN': '丙' } }] },
]

test.each<[string, Data, string?]>([
  ['[文件]报告.pdf', { contentType: 4, content: { name: '报告.pdf' } }],
  ['[图片]', { contentType: 8, content: {} }],
  ['[动画表情]', { contentType: 8, content: { isSticker: true } }],
  ['[鼓掌]', { contentType: 8, content: { isSticker: true, stickerName: '鼓掌' } }],
  ['', { contentType: 9, content: {} }, '[红包]'],
  ['标题', { contentType: 16, content: { title: '标题' } }],
  ['[图文]', { contentType: 32, content: [] }],
  ['[位置]', { contentType: 128, content: null }],
  ['[新消息]', { contentType: 77 }],
  ['看这里', record({ displayText: '看这里' })],
  ['[群应用]', record({ displayText: 'x', extend_type: 'chatGroupAppMessage' })],
  ['加班', record({ extend_type: 'applyFileMessage', customData: '{"applyName":"加班"}' })],
  ['[会议]周会', record({ from_type: '1002', title: '周会' })],
  ['[链接]周报', record({ from_type: '25', content: '甲', extend_type: 'shareMessage', title: '周报' })],
  ['[名片]', record({ extend_type: 'cardMessage' })],
  ['谢谢', record({ extend_type: 'honourMessage', title: '谢谢' }), '[荣耀红包]'],
  ['谢谢', record({ extend_type: 'honourShareMessage', content: '谢谢', from_name: '王总' }), '[王总]'],
  ['题', record({ extend_type: 'constructor', title: '题' }, { a: 1 })],
  ['审批', cardOf({ digestI18n: '{"zh-CN":"审批"}', digestText: 'x' })],
  ['x', cardOf({ digestI18n: '{broken', digestText: 'x' })],
  ['甲\n乙\n丙\n', cardOf({ contentZone: zone })],
  ['原文', cardOf({ contentZone: [{ type: 'textView' }] })],
  ['发来一条消息', cardOf(undefined, '')],
])('previews "%s"', (digest, data, highlight = '') => {
  update({ highlight: '[旧]' })
  expect(update({ message: message(1, data) })).toMatchObject({ digest, highlight })
})
