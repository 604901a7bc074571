/*
 * Checks the line that `getMessageSummary` gives for messages built straight from their data,
 * without going through the message cache. Names of people come from the roster, which starts anew
 * with the cache before each test. The language is set to `en_US`, which decides the translation a
 * card shows, and the bridge is connected without that store again afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { KWIMCache, getMessageSummary } from '..'
import { createTestCache } from '../testing/testCache'
import type { MessageUpdate } from '../types'
import { type GivenMessageData, IMMessage } from './message'

beforeEach(() => {
  createTestCache()
  vuexBridge.connect({ ...emptyStore, language: { alias: 'en_US' } })
})
afterEach(() => vuexBridge.connect())

/**
 * By default 1002 writes to 1001, who is the user here; `given` comes last and can turn that
 * round.
 */
const summary = (data: GivenMessageData, given: MessageUpdate = {}) =>
  getMessageSummary(new IMMessage({ id: 'm', type: 'chat', from: '1002', to: '1001', data, ...given }))

const text = (extend?: object, content = '正文') => summary({ contentType: 2, content, extend })
const card = (customData: object, content = '') =>
  text({ extend_type: 'universalMessage', customData }, content)

test.each([
  [4, { name: 'a.pdf' }, '[文件]a.pdf'],
  [4, {}, '[文件]'],
  [8, {}, '[图片]'],
  [8, { isSticker: true, stickerName: '赞' }, '[赞]'],
  [8, { isSticker: true }, '[动画表情]'],
  [9, { message: '恭喜' }, '[红包]恭喜'],
  [10, {}, '[视频]'],
  [15, '张三:你好', '[聊天记录]'],
  [16, { title: '周报' }, '周报'],
  [17, { name: 'b' }, '[分享文件]b'],
  [19, 'x', ''],
  [32, [{ title: '头条' }, { title: '二条' }], '头条'],
  [32, [], '[图文]'],
  [64, {}, '[语音]'],
  [128, { address: '北京' }, '[位置]北京'],
  [256, {}, '[分享]'],
  [1024, {}, '[新消息]'],
])('sums up a message of type %i', (contentType, content, line) =>
  expect(summary({ contentType, content })).toBe(line),
)

test.each([
  [undefined, '正文'],
  [{ displayText: '显示' }, '显示'],
  [{ extend_type: 'tencentMeeting', displayText: '会议', title: 't' }, '会议'],
  [{ extend_type: 'chatGroupAppMessage', displayText: 'x' }, '[群应用]'],
  [{ extend_type: 'applyFileMessage', customData: '{"applyName":"李四"}' }, '李四'],
  [{ from_type: 25, title: '例会' }, '[日程]例会'],
  [{ from_type: '25', extend_type: 'shareMessage', title: '例会' }, '[链接]例会'],
  [{ extend_type: 'cardMessage', title: '李四' }, '[名片]李四'],
  [{ extend_type: 'honourMessage', content: '好样的' }, '好样的'],
])('sums up a text with %j', (extend, line) => expect(text(extend)).toBe(line))

test('sums up a card by its digest, its lines or its text', () => {
  // Three kinds of parts: a translated text, a chart that adds no line, and links that show their
  // text.
  const contentZone = [
    { type: 'textView', data: { text: '一', i18n: { en_US: 'one' } } },
    { type: 'chartView' },
    { type: 'multiLinkView', multiData: [{ showText: '二' }] },
  ]
  expect(card({ digestText: '摘要', digestI18n: '{"en_US":"digest"}' })).toBe('digest')
  // Broken JSON is caught, and the plain digest stands in.
  expect(card({ digestText: '摘要', digestI18n: '{oops' })).toBe('摘要')
  // There is no English digest, so the lines are taken, each with its line break.
  expect(card({ digestI18n: { zh_CN: '摘要' }, contentZone })).toBe('one\n二\n')
  // A text part without data leaves nothing but line breaks at most, which counts as empty.
  expect(card({ digestI18n: {}, contentZone: [{ type: 'textView' }] }, '原文')).toBe('原文')
  // Without any digest the lines are not looked at, and the empty content gives way to the fixed
  // sentence.
  expect(card({ contentZone })).toBe('发来一条消息')
})

test('says who may read a message, and who took one back', () => {
  KWIMCache.getRosterManager().updateCache({ id: '1003', name: '王五' })
  const visible = (...visibles: string[]) =>
    summary({ contentType: 2, content: '正文', visibles, supply: { visibleType: 1 } })
  // One reader is named, or shown by id when the roster lacks them; several without 1001 give the
  // general line; with 1001 among them the text appears.
  expect([visible('1003'), visible('1009'), visible('1003', '1002'), visible('1003', '1001')]).toEqual([
    '该消息仅对王五可见',
    '该消息仅对1009可见',
    '不可见消息',
    '正文',
  ])
  const revocation = { contentType: 13, content: '' }
  KWIMCache.getRosterManager().updateCache({ id: '1002', name: '李四' })
  expect(summary(revocation)).toBe('李四撤回了一条消息')
  expect(summary(revocation, { from: '1001', to: '1002' })).toBe('你撤回了一条消息')
  expect(getMessageSummary()).toBe('')
})
