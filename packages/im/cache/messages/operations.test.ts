/*
 * Checks which messages can be forwarded, put aside or urged, on messages built directly rather
 * than through the store. Parties and clock still come from KWIMCache, so each test starts with a
 * new test cache, in which 1001 is the signed-in user.
 */
import { beforeEach, expect, test } from 'vitest'
import { KWIMCache, canDealLater, canForwardMessage, canUrgeMessage, getRobotMessagePermissions } from '..'
import { createTestCache } from '../testing/testCache'
import type { MessageUpdate } from '../types'
import { type GivenMessageData, IMMessage } from './message'

// Vitest would run a function returned from beforeEach as teardown; void keeps the result of
// createTestCache from being taken for one.
beforeEach(() => void createTestCache())

/**
 * Fields in data are merged over the text defaults, while those in given replace whole top-level
 * fields.
 */
const message = (data: GivenMessageData = {}, given: MessageUpdate = {}) =>
  new IMMessage({
    id: 'm',
    type: 'chat',
    from: '1001',
    to: '1002',
    sessionVersion: 3,
    dateline: KWIMCache.clock.now(),
    data: { contentType: 2, content: '你好', ...data },
    ...given,
  })
/**
 * Keeps the default text content type, because canDealLater heeds a card's own choice only on text
 * content.
 */
const card = (extend_type: string, customData: object) => message({ extend: { extend_type, customData } })

test.each([
  ['a text', {}, true, true],
  ['an empty text', { content: '' }, false, false],
  ['an article', { contentType: 16, content: {} }, false, false],
  ['a voice message', { contentType: 64, content: {} }, false, true],
  ['a link', { extend: { extend_type: 'urlMessage' } }, true, true],
  ['a kind unknown here', { extend: { extend_type: 'storyMessage' } }, false, true],
])('says whether %s can be forwarded or handled later', (_, data, forward, later) => {
  expect([canForwardMessage(message(data)), canDealLater(message(data))]).toEqual([forward, later])
})

test('does neither with what is on its way, taken back, or in a private group', () => {
  const temped = message({}, { sessionVersion: 0, temped: true })
  const revoked = message({}, { revoker: KWIMCache.getRosterManager().updateCache({ id: '1001' }) })
  for (const one of [temped, revoked])
    expect([canForwardMessage(one), canDealLater(one)]).toEqual([false, false])

  // Building the message also puts g1 into the group manager, which the lookup below relies on.
  const inGroup = message({}, { type: 'groupchat', from: { room: 'g1', roster: '1002' }, to: '1001' })
  expect(canForwardMessage(inGroup)).toBe(true)
  // The message holds the same group object as the manager, so the change reaches it without
  // building it again.
  Object.assign(KWIMCache.getGroupManager().get('g1')!, { isPrivate: true })
  expect(canForwardMessage(inGroup)).toBe(false)
})

test('lets cards say what they allow', () => {
  const forwardable = card('robotMessage', { isAllowForward: 1 })
  const permissions = getRobotMessagePermissions(forwardable)
  expect(permissions).toEqual({
    isAllowForward: true,
    isAllowCopy: false,
    isAllowReply: false,
    isAllowLaterDeal: false,
  })
  // A card's own flag is not enough: the caller has to pass the permissions read from it.
  expect([canForwardMessage(forwardable), canForwardMessage(forwardable, permissions)]).toEqual([false, true])
  expect(getRobotMessagePermissions(message())).toBeNull()

  // A streamingView zone is checked before the permissions, so isAllowForward: 1 does not help.
  const unfinished = card('universalMessage', { isAllowForward: 1, contentZone: [{ type: 'streamingView' }] })
  expect(canForwardMessage(unfinished, getRobotMessagePermissions(unfinished))).toBe(false)

  expect(canDealLater(card('universalMessage', {}))).toBe(true)
  // An explicit false survives the ?? in canDealLater; a missing flag, as above, falls back to the
  // content type's rule.
  expect(canDealLater(card('universalMessage', { isAllowLaterDeal: false }))).toBe(false)
  expect(canDealLater(card('robotMessage', { isAllowLaterDeal: false }))).toBe(true)
})

test('urges for a week, and only others', () => {
  const week = 7 * 24 * 60 * 60 * 1000
  const now = KWIMCache.clock.now()
  const sent = (given: MessageUpdate) => canUrgeMessage(message({}, given))
  // The limit is inclusive: an age of exactly 604,800,000 ms passes and one more fails. This needs
  // a clock that stands still between the two readings.
  expect(sent({ dateline: now - week })).toBe(true)
  expect(sent({ dateline: now - week - 1 })).toBe(false)
  expect(sent({ to: '1001' })).toBe(false)
  expect(sent({ from: '1002', to: '1001' })).toBe(false)
  expect(sent({ urgentInfo: { id: 'm', unreadList: ['1002'] } })).toBe(false)
  expect(canUrgeMessage(message({ contentType: 13 }))).toBe(false)
})
