import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '../..'
import { createTestCache } from '../../testing/testCache'
import { IMAppNotice, type NoticeUpdate } from './appNotice'
import { formatPattern } from './datePattern'
import { IMI18n } from './i18n'
import { IMLiveCard } from './liveCard'
import { IMReadStatus } from './readStatus'
import { IMReplyInfo } from './replyInfo'
import { IMReplyMessage } from './replyMessage'
import { IMUrgentInfo } from './urgentInfo'

beforeEach(
  () => void createTestCache({ surroundings: { pictures: { vote: 'vote.png', workNotice: 'work.png' } } }),
)
afterEach(() => vuexBridge.connect())

const rosterOf = (id: string) => KWIMCache.getRosterManager().updateCache({ id })!

describe('a notice of an application', () => {
  const ids = { qz_id: 'S', from_id: 'F', authorid: '9' }
  const notice = (type_detail: string, given: NoticeUpdate = {}) =>
    new IMAppNotice({ type_detail, ...ids, ...given })

  test.each<[string, NoticeUpdate, string | undefined]>([
    ['task_invite', {}, '/task/task/index/tid/F/VISITID/S'],
    ['task_reply', { srcData: { reply_id: 'R' } }, '/task/task/index/tid/R/VISITID/S'],
    ['diary_at', { noticeId: 'N' }, '/diary/index/detail/diary/F/nid/N/VISITID/S'],
    ['announce_new', {}, '/static/home.html#/announcement/details?aid=F&qzid=S&KWW=1'],
    ['calendar_share', {}, '/static/home.html#/programme/schedule?qzid=S&KWW=1'],
    [
      'vote_reply',
      { srcData: { fromSrcData: { feedId: 'X' } } },
      '/static/home.html#/blogitemdetail?feedId=X&type=comment&qzid=S&KWW=1',
    ],
    ['vmail_new', { webUrl: 'https://a.test' }, 'https://a.test'],
    ['third_party_app', { web_url: 'https://a.test/${memberid}/${qzid}' }, 'https://a.test/1001/S'],
    [
      'third_notice_pc_app',
      { note: '{"type":"2","callbackUrl":"https://a.test"}' },
      'https://a.test?zeqclient=web',
    ],
    [
      'third_notice_pc_app',
      { note: { type: 2, callbackUrl: 'https://a.test?b=1' } },
      'https://a.test?b=1&zeqclient=web',
    ],
    ['third_notice_pc_app', { note: { type: '1', callbackUrl: 'https://a.test' } }, undefined],
    ['medal_add', { webUrl: 'https://a.test' }, undefined],
    ['something new', { webUrl: 'https://a.test' }, 'https://a.test'],
  ])('%s with %j leads to its details', (kind, given, url) => {
    expect(notice(kind, given).url).toBe(url)
  })

  test('can be answered as long as it waits', () => {
    const invitation = notice('calendar_share_invite')
    const address = 'agenda/receiveOrRefuseShare?v=1&qzid=S'
    expect(invitation).toMatchObject({ pendingStatus: true, acceptUrl: address, refuseUrl: address })
    invitation.build({ pending: 1 })
    expect(invitation).toMatchObject({ pendingStatus: true, acceptUrl: undefined, refuseUrl: undefined })

    const application = notice('group_new_apply', { srcData: { invited_member_id: '7' } })
    expect(application.businessId).toBe('group_new_apply_F_7')
    expect(application.acceptUrl).toBe('group/ajax/opmemberstatus/gid/F/flag/1/member_id/7/VISITID/S')
  })

  test('shows a picture of its kind, of its tab or of its sender', () => {
    KWIMCache.getStaticAddress = () => 'https://static.test/'
    const photos = () => [
      notice('vote_add', { notifyType: 'app' }).getPhotoUrl(),
      notice('else', { notifyType: 'app' }).getPhotoUrl(),
      notice('vote_add', { notifyType: 'app', tab: 't1' }).getPhotoUrl(),
      notice('vote_add', { avatar: 'img/default_avatar' }).getPhotoUrl(),
    ]
    KWIMCache.getNotifyTplManager().updateCache({ id: 't1', icon: 'tab.png' })
    expect(photos()).toEqual([
      'vote.png',
      'work.png',
      'tab.png',
      'https://static.test/img/default_avatar.jpg',
    ])
  })

  test('mentions members by their names alone', () => {
    expect(notice('task_invite', { content: '请 @1002@@王小美 处理' }).content).toBe('请 @王小美 处理')
  })
})

describe('who has read a message', () => {
  function group() {
    const members = ['1001', '1002', '1003', 'robot_1'].map(id => ({ id }))
    const made = KWIMCache.getGroupManager().updateCache({ id: 'g1' })!
    for (const { id } of members) made.set(id, { id, roster: rosterOf(id) } as never)
    return Object.assign(made, { numberOfMembers: 10, robotNum: 1 })
  }

  test('counts without the sender and the robots when everybody is mentioned', () => {
    const status = new IMReadStatus({ id: 'm1', from: group(), statRead: 1, readCount: 4 })
    expect(status).toMatchObject({ readCount: 3, unReadCount: 5 })
    status.build({ readMem: ['1001', '1003', 'robot_1'].map(rosterOf) })
    const names = [status.list, status.readList, status.unReadList].map(list => list.map(({ id }) => id))
    expect([status.readCount, names]).toEqual([1, [['1002', '1003'], ['1003'], ['1002']]])
  })

  test('counts the mentioned members', () => {
    const status = new IMReadStatus({ packetId: 'm1', statRead: 2, occupantCount: 3, readCount: 1 })
    status.build({ list: ['1002', '1003', '1004'].map(rosterOf), readMem: [rosterOf('1003')] })
    expect(status).toMatchObject({ id: 'm1', unReadCount: 2 })
    expect(status.unReadList.map(({ id }) => id)).toEqual(['1002', '1004'])
  })
})

test('quick replies only take newer figures, and name the user first', () => {
  const replies = new IMReplyInfo({
    id: 'm1',
    ts: 5,
    replyMem: ['1002.zeq.drumlet@im.test', '1001'],
    total: 2,
  })
  expect(replies.atMembers.map(({ id }) => id)).toEqual(['1002'])
  replies.build({ ts: 5, replyMem: [], total: 0 })
  expect(replies.total).toBe(2)
  replies.build({ ts: 6, replyMem: ['1002.zeq.drumlet@im.test'], selfReply: 1 })
  expect([replies.atMembers.map(({ id }) => id), replies.selfReply]).toEqual([['1001', '1002'], true])
})

describe('a quoted message', () => {
  const card = (customData: object) => {
    const extend = JSON.stringify({ extend_type: 'universalMessage', customData })
    return JSON.stringify({ content: '[卡片]', extend })
  }

  test.each([
    ['its text', JSON.stringify({ content: '你好', atuser: [] }), '你好'],
    ['text that is no JSON', '你好 {', '你好 {'],
    ['text that happens to be JSON', '[1]', '[1]'],
    ['nothing', undefined, ''],
    [
      'a card in the language of the page',
      card({ digestI18n: '{"zh-CN":"卡片"}', digestText: 'card' }),
      '卡片',
    ],
    [
      'the words of a card',
      card({ digestText: '卡片', contentZone: [{ type: 'textView', data: { text: '请确认' } }] }),
      '请确认',
    ],
    ['a card of empty lines', card({ contentZone: [{ type: 'textView', data: {} }] }), '[卡片]'],
  ])('shows %s', (_, content, shown) => {
    vuexBridge.connect(emptyStore)
    expect(new IMReplyMessage({ id: 'm1', content }).content.content).toBe(shown)
  })

  test('names whom the user quoted, but for the user', () => {
    const quoted = new IMReplyMessage({ id: 'm1', from: '1002', date: 5 })
    expect([quoted.from?.id, quoted.dateline]).toEqual(['1002', 5])
    quoted.build({ from: '1001', replySelf: true })
    expect(quoted.from).toBeUndefined()
  })
})

describe('a template', () => {
  const texts = (template: Record<string, string>, data: object, type = '') => {
    KWIMCache.getMsgTplManager().updateCache({ id: 't1', type, template: { zh_CN: template } })
    return new IMI18n({ id: 'm1', templateId: 't1', data: { ...data } })
  }

  test('is filled with names and times, once', () => {
    const time = new Date(2025, 2, 9, 8, 5).getTime()
    const name = 'start##date##yyyy-MM-dd HH:mm'
    const filled = texts({ title: `{{who}} · {{${name}}} · {{none}}` }, { who: '小美', [name]: String(time) })
    filled.build({ data: { zh_CN: { title: 'x' } } })
    expect(filled.data).toEqual({ zh_CN: { title: '小美 · 2025-03-09 08:05 · ' } })
  })

  test('lists labels and values in their order', () => {
    const template = { title: '请假', key_2: '原因', value_2: '{{why}}', KEY_1: '天数', value_1: '{{days}}' }
    expect(texts(template, { why: '事假', days: 2 }, 'KV')).toMatchObject({
      data: { zh_CN: { title: '请假' } },
      kv: { zh_CN: [{ 天数: '2' }, { 原因: '事假' }] },
    })
  })

  test.each([
    ["yy-M-d h:m a 'Uhr'", 'en_US', '25-3-9 8:5 AM Uhr'],
    ['EEEE D w W F k K S', 'zh_CN', '星期日 68 11 3 2 8 8 0'],
    ['MMM d', 'default', '3月 9'],
  ])('writes a date as %s in %s', (pattern, language, expected) => {
    expect(formatPattern(new Date(2025, 2, 9, 8, 5), pattern, language)).toBe(expected)
  })
})

test('a live card takes what its message says of it, and keeps the rest', () => {
  const card = new IMLiveCard({ id: 'c1', title: 'a', card_message: { title: 'b', url: 'u' } })
  card.build({ state: 'done', title: '' })
  expect(card).toMatchObject({ id: 'c1', title: 'b', url: 'u', state: 'done', targetUser: [] })
})

test('the count of an urgent message follows its readers where they are known', () => {
  const urgent = new IMUrgentInfo({ packetId: 'm1', flag: 'beding', unreadNum: 1 })
  expect(urgent).toMatchObject({ id: 'm1', dingType: 'beding', unreadNum: 1 })
  urgent.build({ unreadList: ['1002', '1003'], readList: ['1004'], unreadNum: 9 })
  expect([urgent.unreadNum, urgent.readList]).toEqual([2, ['1004']])
  urgent.build({ unreadNum: 0 })
  expect(urgent.unreadNum).toBe(0)
})
