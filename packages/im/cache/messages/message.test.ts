import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '..'
import { createTestCache } from '../testing/testCache'
import type { MessageUpdate } from '../types'
import { IMMessage } from './message'

const minute = 60_000

beforeEach(() => {
  createTestCache()
})
afterEach(() => vuexBridge.connect())

const text = (given: MessageUpdate = {}) =>
  new IMMessage({
    id: 'm1',
    type: 'chat',
    from: '1001',
    to: '1002',
    dateline: KWIMCache.clock.now(),
    sessionVersion: 5,
    data: { content: '你好', contentType: 2 },
    ...given,
  })

const inGroup = (roster: string, given: MessageUpdate = {}) =>
  text({ type: 'groupchat', from: { room: 'g1', roster }, to: '1001', ...given })

describe('an update', () => {
  test('keeps the number that the service gave, and takes a newer time', () => {
    const message = text({ sessionVersion: 0, temped: true })
    message.build({ sessionVersion: 7, dateline: 2000 })
    message.build({ sessionVersion: 9, deleteMsg: 3 })
    message.build({ sessionVersion: 0, temped: true, deleteMsg: false })
    expect(message).toMatchObject({ sessionVersion: 7, temped: false, dateline: 2000, deleteMsg: true })
    expect(message.data.dateline).toBe(2000)
  })

  test('replaces a text, and completes a file', () => {
    const message = text()
    message.build({ data: { content: '再见', contentType: 2, extend: { a: 1 } } })
    expect([message.data.content, message.data.extend, message.original?.content]).toEqual([
      '再见',
      { a: 1 },
      '你好',
    ])

    const file = text({
      data: { content: { name: 'report', type: 'pdf' }, contentType: 4, extend: '{"b":2}' },
    })
    file.build({ data: { content: { size: 3 }, contentType: 2, extend: {} } })
    expect(file.data).toMatchObject({
      content: { name: 'report.pdf', size: 3 },
      contentType: 4,
      extend: { b: 2 },
    })
    expect(
      text({ data: { content: { name: 'report.final', type: 'pdf' }, contentType: 10 } }).data.content,
    ).toEqual({ name: 'report.final', type: 'pdf' })
  })

  test('shows that a file was taken back while the client was away', () => {
    const file = text({ data: { content: { fid: 'f1' }, contentType: 4 } })
    file.build({ data: { content: { fid: 'f1' }, contentType: 13 } })
    expect([file.data.contentType, file.revoker?.id]).toEqual([13, '1001'])
  })

  test('survives whatever does not parse', () => {
    const message = text({ data: { content: 'x', contentType: 2, extend: '{' }, largeTextContent: '{' })
    message.build({ data: '{' })
    expect(message.data).toMatchObject({ content: 'x', extend: '{' })
  })
})

describe('who wrote to whom', () => {
  test.each<[string, MessageUpdate, { received: boolean; from: string; opposite: string; readed: boolean }]>([
    ['to a colleague', {}, { received: false, from: '1001', opposite: '1002', readed: true }],
    [
      'from a colleague',
      { from: '1002', to: '1001' },
      { received: true, from: '1002', opposite: '1002', readed: false },
    ],
    [
      'to oneself',
      { to: '1001', resource: 'pc-1.0' },
      { received: false, from: '1001', opposite: '1001', readed: true },
    ],
    [
      'to oneself, from the phone',
      { to: '1001', resource: 'android-7' },
      { received: true, from: 'mobile', opposite: '1001', readed: false },
    ],
    [
      'from the phone by name',
      { from: 'mobile', to: '1001' },
      { received: true, from: 'mobile', opposite: '1001', readed: false },
    ],
    [
      'in a group, on another device',
      { type: 'groupchat', from: { room: 'g1', roster: '1001' }, to: '1001' },
      { received: false, from: 'g1', opposite: 'g1', readed: true },
    ],
    [
      'from an agent',
      { type: 'pubaccount', from: { room: 'claw_1', roster: 'claw_1' }, to: '1001' },
      { received: true, from: 'claw_1', opposite: 'claw_1', readed: false },
    ],
    [
      'from the own digital assistant',
      { data: { content: 'x', contentType: 2, digiAgent: 1 } },
      { received: false, from: '1001', opposite: '1002', readed: false },
    ],
  ])('%s', (_, given, { received, from, opposite, readed }) => {
    const message = text(given)
    message.build({ id: 'm1', from: given.from })
    expect([message.received, message.from?.id, message.opposite?.id, message.readed]).toEqual([
      received,
      from,
      opposite,
      readed,
    ])
  })

  test('names the owner who took a message back, else its writer', () => {
    const revoked = { data: { content: 'x', contentType: 13 } }
    expect(inGroup('1002', revoked).revoker?.id).toBe('1002')
    const byOwner = inGroup('', { ...revoked, from: { room: 'g1', roster: '1002', revokeUser: '1003' } })
    expect([byOwner.revoker?.id, byOwner.fromRoster?.id]).toEqual(['1003', '1002'])
  })

  test.each([
    [undefined, undefined, true],
    [['1001'], undefined, true],
    [['1002'], undefined, false],
    [['1002'], { visibleType: 1 }, true],
    ['no list' as never, undefined, true],
  ])('is visible to %j with %j: %s', (visibles, supply, isVisible) => {
    expect(inGroup('1002', { data: { content: 'x', contentType: 2, visibles }, supply }).isVisible).toBe(
      isVisible,
    )
  })
})

describe('the extension', () => {
  const extended = (extend: object, given: MessageUpdate = {}) =>
    text({ data: { content: '1003', contentType: 2, extend: JSON.stringify(extend) }, ...given })

  test('leads to a business object, and keeps what the user knows of its author out of the message', () => {
    const message = extended({ extend_type: 'businessMessage', from_type: '25', from_id: 's1', qz_id: 'q1' })
    const { extend } = message.data
    expect(extend).toMatchObject({ url: '/schedule/detail/index/sid/s1/member_id/1001/VISITID/q1?KWW=1' })
    expect(extend?.author).toBe(KWIMCache.getRosterManager().get('1003'))
    expect(JSON.stringify(message.data)).not.toContain('author')
  })

  test('fills the first place of each name in its address', () => {
    const url = 'https://a.test/?m=${memberid}&c=${chatid}&q=${qzid}&t=${tenantId}&m=${memberid}'
    KWIMCache.getTenantIdWithQzId = space => `tenant of ${space}`
    expect(extended({ url, qz_id: 'q1' }).data.extend?.url).toBe(
      'https://a.test/?m=1001&c=1002&q=q1&t=tenant of q1&m=${memberid}',
    )
  })

  test('brings translations, from the card or from a template that arrives later', () => {
    const card = { customData: JSON.stringify({ digestI18n: '{"en_US":"Hello","zh_TW":""}' }) }
    expect(extended(card).i18n?.data).toEqual({ en_US: { digest: 'Hello', content: 'Hello' } })

    const templates = KWIMCache.getMsgTplManager()
    const getBatchTemplates = vi.spyOn(templates, 'getBatchTemplates').mockImplementation(() => {})
    const message = extended({ templateId: 't1', i18nData: { name: '小美' } })
    expect(message.i18n).toBeUndefined()
    const template = templates.updateCache({ id: 't1', template: { en_US: { title: 'Hi {{name}}' } } })!
    getBatchTemplates.mock.lastCall?.[0].success?.(template)
    expect(message.i18n?.data).toEqual({ en_US: { title: 'Hi 小美' } })
  })

  test('takes the whole of a long text once it is downloaded', () => {
    const message = extended({ completeContent: {} }, { isLargeText: 1, largeTextUrl: 'u' })
    message.build({ id: 'm1', largeTextContent: '{"content":"全文","extend":"{\\"a\\":1}"}' })
    expect(message.data).toMatchObject({ content: '全文', extend: { a: 1 } })
  })
})

test('the built-in assistant answers in words', () => {
  const bot = KWIMCache.getConfig().AI.id
  const answer = (body: object) =>
    text({ from: bot, to: '1001', data: { content: JSON.stringify(body), contentType: 2 } })
  expect(answer({ text: { title: '标题' }, answers: [{ text: '答案' }] }).data.content).toBe('答案')
  expect(answer({ text: '{"title":"标题"}' }).data.content).toBe('标题')
  expect(text({ from: bot, to: '1001' }).data.content).toBe('你好')
})

describe('what can be done with a message', () => {
  const group = (given: object, isOwner = false) =>
    Object.assign(KWIMCache.getGroupManager().updateCache({ id: 'g1' })!, given, {
      isMyselfOwner: () => isOwner,
    })
  const now = () => KWIMCache.clock.now()

  test('it can be taken back by its writer for a while, and by the owner of the group at any time', () => {
    const old = { dateline: now() - 61 * minute }
    expect(text().isCanRevoked()).toBe('myself')
    expect(text({ temped: true, sessionVersion: 0 }).isCanRevoked()).toBe(false)
    expect(text(old).isCanRevoked()).toBe(false)
    expect(text({ from: '1002', to: '1001' }).isCanRevoked()).toBe(false)
    group({ groupType: 'group' })
    expect([inGroup('1001').isCanRevoked(), inGroup('1001', old).isCanRevoked()]).toEqual(['myself', false])
    expect(inGroup('1002').isCanRevoked()).toBe(false)
    group({}, true)
    expect([inGroup('1001', old).isCanRevoked(), inGroup('1002', old).isCanRevoked()]).toEqual([
      'myself',
      'owner',
    ])
    group({ banned: true })
    expect(inGroup('1001').isCanRevoked()).toBe(false)
  })

  test('cards decide themselves, and robots take nothing back', () => {
    group({}, true)
    const card = (roster: string, customData: object) =>
      inGroup(roster, {
        data: { content: '', contentType: 18, extend: { extend_type: 'robotMessage', customData } },
      })
    expect(card('robot_1', {}).isCanRevoked()).toBe(false)
    expect(card('robot_1', { isAllowGroupOwnerRevoke: true }).isCanRevoked()).toBe('owner')
    expect(card('1001', { isAllowRevoke: false }).isCanRevoked()).toBe(false)
  })

  test('tenants set how long that takes, for themselves and for their own groups', () => {
    vuexBridge.connect({ ...emptyStore, userInfo: { member_id: '1001', tenant_id: 't1' } })
    KWIMCache.getConfig().REVOKE.INTERVAL = { t1: 5 * minute, t2: 2 * minute, t3: 0 }
    const window = (given: object) => (group(given), inGroup('1001').getRevokeInterval() / minute)
    expect(text().getRevokeInterval()).toBe(5 * minute)
    expect([
      window({ groupType: 'group', ytenantId: 't2' }),
      window({ groupType: 'group', ytenantId: 't3' }),
      window({ groupType: 'group', ytenantId: 't4' }),
      window({ groupType: 'cooperation', ytenantId: 't2' }),
    ]).toEqual([2, 60, 5, 60])
  })

  test('what can be taken back is not deleted', () => {
    const old = { dateline: now() - 61 * minute }
    const notice = { data: { content: 'x', contentType: 13 } }
    expect(
      [text(), text(old), text({ from: '1002', to: '1001' }), text(notice)].map(one => one.isCanDelete()),
    ).toEqual([false, true, true, false])
  })

  test('the time of the service counts, whatever the clock here shows', () => {
    const sentNow = text({ dateline: now() - 90 * minute })
    KWIMCache.getMessageManager().noteServiceTime(now() - 90 * minute)
    expect([sentNow.isCanRevoked(), sentNow.isCanDelete()]).toEqual(['myself', false])
  })

  test('a text that its writer took back can be written again', () => {
    const revoke = (message: IMMessage, revoker: string) => {
      message.build({ revoker: KWIMCache.getRosterManager().updateCache({ id: revoker }) })
      return message.isCanReEditAfterRevoke()
    }
    expect([
      revoke(text(), '1001'),
      revoke(inGroup('1001'), '1001'),
      revoke(inGroup('1001'), '1003'),
    ]).toEqual([true, true, false])
    const card = { content: 'x', contentType: 2, extend: { extend_type: 'cardMessage' } }
    const empty = { content: '', contentType: 13 }
    const record = { content: '李四: 好\n', title: '聊天记录', contentType: 15 }
    const others = [card, empty, record]
    expect(others.map(data => revoke(text({ data }), '1001'))).toEqual([false, false, false])
  })
})
