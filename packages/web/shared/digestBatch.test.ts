/*
 * Runs the digest functions against a test cache that is built anew for each test, with two people
 * and one group. `world.answers` stands in for the service, and `world.askedFor` tells which
 * requests went out. The tests follow messages, failures and categories through to the names in
 * `rosters`.
 */
import { beforeEach, expect, it } from 'vitest'
import { createTestCache } from '#im/cache/testing/testCache'
import { fetchDigestBatch, resolveDigestChatList } from './digestBatch'

let world: ReturnType<typeof createTestCache>
beforeEach(() => {
  world = createTestCache()
  const { cache } = world
  for (const [id, name] of [
    ['1002', '李四'],
    ['1003', '王五'],
  ] as const) {
    cache.getRosterManager().updateCache({ id, name, photo: `/${id}.png` })
  }
  cache.getGroupManager().updateCache({ id: 'g1', name: '项目' })
  // Five members, one more than a group's avatar takes. Of these, '1', '2' and '3' have no roster
  // entry.
  cache
    .getGroupManager()
    .get('g1')!
    .updateMemberList({ members: ['1002', '1003', '1', '2', '3'].map(id => ({ id })) })
})

/**
 * The sender carries a suffix after the id; the messages are expected to have the bare '1002'.
 */
const row = (id: string, content: unknown, given = {}) => ({
  id,
  type: 'groupchat',
  contentType: 2,
  dateline: 5,
  sessionVersion: 1,
  oppositeId: 'g1',
  senderId: '1002.zeq.drumlet',
  content: typeof content === 'string' ? content : JSON.stringify(content),
  ...given,
})
const sessions = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    chatId: `g${index + 1}`,
    type: 'groupchat' as const,
    startVersion: 0,
    endVersion: 9,
  }))

it('gathers texts and cards with everybody who wrote or is mentioned', async () => {
  // Two of five rows survive. m3 has another content type and m5 another conversation type; m4
  // parses to the number 0, which is falsy. m2 is no JSON and keeps its raw text. 'gone' stays in
  // `atUser` but is missing from `rosters`, as no roster is found for it.
  world.answers.chat.getRemoteMsgByBatch = ({ success }) =>
    success?.({
      g1: [
        row('m1', { content: '你好', atuser: ['1003', 'gone'] }),
        row('m2', '只是文字'),
        row('m3', { content: 'x' }, { contentType: 8 }),
        row('m4', '0'),
        row('m5', { content: 'x' }, { type: 'pubaccount' }),
      ],
      g2: [],
    })
  const batch = await fetchDigestBatch({ sessions: sessions(2), msgType: 'unread' })
  expect(batch).toEqual({
    groupMessages: {
      g1: {
        messages: [
          expect.objectContaining({
            msgId: 'm1',
            content: '你好',
            senderId: '1002',
            atUser: ['1003', 'gone'],
          }),
          expect.objectContaining({ msgId: 'm2', content: '只是文字', id: 'g1' }),
        ],
      },
      g2: { messages: [] },
    },
    rosters: {
      1002: { name: '李四', photo: expect.stringContaining('1002') },
      1003: { name: '王五', photo: expect.stringContaining('1003') },
    },
  })
})

it('asks for five conversations at a time, and names those that fail', async () => {
  // Twelve conversations make requests of 5, 5 and 2, and just the last fails. Ten entries are
  // expected although the successful answers are empty: an answered conversation counts even
  // without messages.
  world.answers.chat.getRemoteMsgByBatch = ({ list, success, error }) =>
    list.length === 5 ? success?.({}) : error?.(new Error('busy'))
  // Passes the sessions as a record instead of a list; both forms are accepted.
  const byId = Object.fromEntries(sessions(12).map(session => [session.chatId, session]))
  const { groupMessages, failed } = await fetchDigestBatch({ sessions: byId, msgType: 'unread' })
  const asked = world.askedFor('getRemoteMsgByBatch').map(query => query?.list.length)
  expect([asked, Object.keys(groupMessages ?? {}).length]).toEqual([[5, 5, 2], 10])
  expect(failed).toEqual(['g11', 'g12'])
})

it('names the conversations of a category, and who stands in its groups’ pictures', async () => {
  const all = [
    { chatId: 'g1', name: '项目', type: 'groupchat' as const },
    { chatId: '1003', name: '王五', type: 'chat' as const },
  ]
  const option = { id: 'c', name: '分组', isAll: false, allSessions: all }
  // Without sessions no request is made, so the flagged people come from the group's avatar alone.
  const batch = await fetchDigestBatch({ sessions: [], msgType: 'today', option })
  const avatars = ['1002', '1003', '1', '2']
  expect(batch).toMatchObject({
    isAll: false,
    msgGroupInfo: {
      id: 'c',
      chatList: [{ businessId: 'g1', groupAvatar: { avatars } }, { businessId: '1003' }],
    },
    rosters: { 1002: { name: '李四' } },
  })
  const entries = [
    { businessId: '1002', businessType: 'chat' },
    { businessId: 'gone', businessType: 'groupchat' },
  ]
  // The unknown group becomes an empty object and keeps its place in the list.
  expect(resolveDigestChatList(entries, {})).toEqual([
    { businessId: '1002', businessName: '李四', businessType: 'chat' },
    {},
  ])
})
