/*
 * Checks the reading methods of the message store against one real database that all tests share.
 * `beforeAll` fills the conversations 'g1' and 'gaps', and `ask` turns the callback style of the
 * paged reads into a value to compare. Later tests add delete marks, messages and read flags that
 * stay, so the order of the tests matters: the last one marks the whole table as read.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { conversation } from '../testing/messages'
import { openDatabase } from '../testing/openDatabase'
import type { MarkedMessage } from './records'

/**
 * Assigned in `beforeAll`, which runs after the `test.each` tables are built; tests therefore
 * reach for it inside their callbacks.
 */
let database: ReturnType<typeof openDatabase>
afterAll(() => database.close())

/** g1 holds the versions 1 to 60, of which the user deleted 55; the last one is for others. */
beforeAll(async () => {
  database = openDatabase({ clock: new FakeClock() })
  const { message } = database.DBManager
  const messages = conversation('g1', 60)
  // In 'gaps' the version 8 is missing, and so is everything below 5. Message n has the time n *
  // 1000, which the time anchors and ranges below rely on.
  await message.insertMessage([
    ...messages.slice(0, -1),
    { ...messages.at(-1)!, visibles: ['1002'] },
    ...conversation('gaps', 9).filter(({ sessionVersion }) => [5, 6, 7, 9].includes(sessionVersion)),
  ])
  await message.insertDeleteMsg('g1-55')
})

/**
 * Counts down, the higher version first: `versions(20, 11)` gives the ten numbers 20 to 11, in the
 * order of the queries.
 */
const versions = (from: number, to: number) =>
  Array.from({ length: from - to + 1 }, (_, index) => from - index)

/** What the callbacks got: the versions of the messages, or the error. */
async function ask<Options>(
  read: (
    options: Options & { success(rows: MarkedMessage[]): void; error(reason: unknown): void },
  ) => unknown,
  options: Options,
) {
  const answer = vi.fn()
  await read({ ...options, success: rows => answer(rows.map(row => row.sessionVersion)), error: answer })
  // Exactly one of the two callbacks may run, and only once; a read that reported both success and
  // an error would fail here.
  expect(answer).toHaveBeenCalledOnce()
  return answer.mock.calls[0]![0]
}

// The start is exclusive and the end inclusive, so 18 to 20 gives 20 and 19. Without a size ten
// rows come back. An end of 0 or a start of 1.5 makes the range void, and the newest messages are
// read instead, including the deleted 55 and the hidden 60.
test.each([
  ['a whole range', { startVersion: 0, endVersion: 20, size: 20 }, versions(20, 1)],
  ['the ten last of a range', { startVersion: 5, endVersion: 20 }, versions(20, 11)],
  ['a short range', { startVersion: 18, endVersion: 20 }, [20, 19]],
  ['the newest ones without an end', { startVersion: 3, endVersion: 0 }, versions(60, 51)],
  ['the newest ones of a range that is none', { startVersion: 1.5, endVersion: 20, size: 2 }, [60, 59]],
])('a window holds %s', async (_, range, expected) => {
  const { getMessageList } = database.DBManager.message
  expect(await ask(getMessageList, { id: 'g1', ...range })).toEqual(expected)
})

// Anchors are tried in turn: version, message, time. The unknown message with the time 20500 falls
// through to version 20, sent at 20000. An anchor that leads nowhere is an error, whereas no
// anchor at all means the newest messages.
test.each([
  ['a version', { sessionVersion: 50 }, versions(50, 41)],
  ['a message', { msgId: 'g1-30', size: 3 }, [30, 29, 28]],
  ['a time', { msgId: 'unknown', ts: 20_500, size: 2 }, [20, 19]],
  ['the end', { size: 2 }, [60, 59]],
  ['an unknown message', { msgId: 'unknown' }, 'anchor sessionVersion not found'],
  ['a time before the first message', { ts: 999 }, 'anchor sessionVersion not found'],
])('a page ends at %s', async (_, anchor, expected) => {
  expect(await ask(database.DBManager.message.getMessageBySize, { id: 'g1', ...anchor })).toEqual(expected)
})

test('without a conversation nothing is read', async () => {
  const { message } = database.DBManager
  expect(await ask(message.getMessageList, { id: '' })).toBe('id 不能为空')
  expect(await ask(message.getMessageBySize, { id: '' })).toBe('id 不能为空')
  expect(await message.getLastMsg({ oppositeId: '' })).toBeUndefined()
  expect(await message.getMsgContinuity({ oppositeId: '' })).toBeNull()
  expect(await message.getMsgRange({ oppositeId: '' })).toBeNull()
})

test('deleted messages are marked in windows, and passed over as the last one', async () => {
  const { message } = database.DBManager
  const success = vi.fn()
  await message.getMessageList({ id: 'g1', startVersion: 53, endVersion: 55, success })
  // Index 54 is version 55, the one deleted in `beforeAll`; the window keeps it and only adds the
  // mark.
  expect(success.mock.calls[0]![0]).toEqual([
    { ...message.changeToMsg(conversation('g1', 55)[54]!), state: null, deleteMsg: '1' },
    expect.objectContaining({ sessionVersion: 54, deleteMsg: null }),
  ])

  const last = async (read: typeof message.getLastVisibleMsg) =>
    (await read({ oppositeId: 'g1' }))?.map(row => row.sessionVersion)
  // Version 60 is for others, so 59 is the last one visible.
  expect(await last(message.getLastMsg)).toEqual([59])
  // These marks remain for the tests that follow. With 59 and 58 deleted the last message is 57,
  // while the read that ignores delete marks still gives 59.
  await message.insertDeleteMsg(['g1-59', 'g1-58'])
  expect(await last(message.getLastMsg)).toEqual([57])
  expect(await last(message.getLastVisibleMsg)).toEqual([59])
})

test('gaps and times of a conversation are told', async () => {
  const { message } = database.DBManager
  const whole = { minTime: 1000, minSessionVersion: 1, maxSessionVersion: 60, versionCount: 60 }
  const none = { minTime: 0, minSessionVersion: 0, maxSessionVersion: 0, versionCount: 0, expectedCount: 0 }
  expect(await message.getMsgContinuity({ oppositeId: 'g1' })).toEqual({
    ...whole,
    expectedCount: 60,
    isContinuous: true,
  })
  // From 5 to 9 five versions are expected, but only 5, 6, 7 and 9 are stored.
  expect(await message.getMsgContinuity({ oppositeId: 'gaps' })).toMatchObject({
    versionCount: 4,
    expectedCount: 5,
    isContinuous: false,
  })
  expect(await message.getMsgContinuity({ oppositeId: 'none' })).toEqual({ ...none, isContinuous: false })
  const unbroken = (oppositeId: string, version: number) =>
    message.getUnbrokenVersion({ oppositeId, version })
  // A run must begin right after the given version. From 0 the next one in 'gaps' is 5, so 0
  // itself comes back; from 4 the run is 5, 6, 7 and breaks at 9, which would have to be 8.
  expect(await Promise.all([unbroken('g1', 10), unbroken('gaps', 0), unbroken('gaps', 4)])).toEqual([
    60, 0, 7,
  ])
  expect(await message.getMsgRange({ oppositeId: 'gaps' })).toEqual({ startTime: 5000, endTime: 9000 })
  // Minimum and maximum over no rows still give one row, with nulls in it.
  expect(await message.getMsgRange({ oppositeId: 'none' })).toEqual({ startTime: null, endTime: null })
})

describe('by ids', () => {
  test('messages, their conversations and their delete marks are found', async () => {
    const { message } = database.DBManager
    // The last id holds a quote and SQL words; it must be taken as plain text and match nothing.
    const ids = ['g1-1', 'gaps-5', 'g1-55', "x' OR 1 --"]
    const found = [{ id: 'g1-1' }, { id: 'g1-55' }, { id: 'gaps-5' }].map(row => expect.objectContaining(row))
    // Sorted by id, so that the checks do not depend on the order in which rows are returned.
    const sorted = (rows?: void | { id: string }[]) => (rows ?? []).sort((a, b) => (a.id < b.id ? -1 : 1))
    expect(sorted(await message.getMessageByIds({ ids }))).toEqual(found)
    expect(sorted(await message.getMsgOriginContentByIds({ ids }))).toEqual(found)
    expect(await message.getOpposites({ ids: ['gaps-5'] })).toEqual([{ oppositeId: 'gaps' }])
    expect(await message.msgIsExist({ id: 'gaps-9' })).toMatchObject({
      oppositeId: 'gaps',
      sessionVersion: 9,
    })
    expect(await message.msgIsExist({ id: 'gaps-1' })).toBeNull()
    expect(await message.getBatchDeleteMsg({ ids })).toEqual([{ id: 'g1-55' }])
    expect(await message.getDeleteMsg({ id: 'g1-55' })).toEqual({ deleteMsg: '1' })
    expect(await message.getDeleteMsg({ id: 'g1-1' })).toBeUndefined()
  })

  test('nothing is found for no ids, and a missing list is told', async () => {
    const { message } = database.DBManager
    const error = vi.fn()
    expect(await message.getMessageByIds({ ids: [] })).toEqual([])
    // A missing list goes to the error callback and gives undefined, unlike the empty list, which
    // is a valid question with an empty answer.
    expect(await message.getMessageByIds({ ids: undefined as never, error })).toBeUndefined()
    expect(error).toHaveBeenCalledExactlyOnceWith('ids 不能为空')
  })
})

test('mentions and what followed members wrote are found since a time', async () => {
  const { message } = database.DBManager
  // By default a message by the followed member 1005 that mentions everyone; each variant below
  // changes what should keep it out of a result.
  const sent = (id: string, ts: number, given = {}) => ({
    ...conversation('g3', 1)[0]!,
    id,
    ts,
    senderId: '1005.zeq.drumlet',
    content: '{"atuser":["im_atall"]}',
    ...given,
  })
  // 'early' lies one millisecond before the limit and 'first' exactly on it, which shows that the
  // limit is inclusive. The sender of 'other' merely begins with the same digits, so senders must
  // match as a whole.
  await message.insertMessage([
    sent('early', 999_999),
    sent('first', 1_000_000),
    sent('last', 1_000_002),
    sent('hidden', 1_000_001, { visibles: ['1002'], content: '' }),
    sent('single', 1_000_001, { type: 'chat', content: '' }),
    sent('other', 1_000_001, { senderId: '10055.zeq.drumlet', content: '' }),
  ])
  // Type 'chat' keeps it out of the followed members' list, which does not look at the content
  // type; the mention query has to drop it for its content type 13.
  await message.insertMessage(sent('revoked', 1_000_001, { type: 'chat' }))
  await message.updateMessageInfo({ id: 'revoked', contentType: 13 })
  await database.dbClient.insert({ tableName: 'followMember', data: { memberId: '1005' } })

  // Mentions are sought across all conversations; those filled in `beforeAll` end at 60000, far
  // below this time.
  const since = { ts: 1_000_000 }
  const idsOf = (rows?: { id: string }[] | null) => rows?.map(({ id }) => id)
  expect(idsOf(await message.getAtMessage(since))).toEqual(['last', 'first'])
  const follow = await message.getFollowMessage(since)
  expect(idsOf(follow?.list)).toEqual(['last', 'first'])
  expect(follow?.followList).toEqual(['1005'])

  const states = async (ts: number) => {
    const { hasMessage, hasUnread } = await message.getFollowState({ ts })
    return [await message.hasUnreadMention({ ts }), hasMessage, hasUnread]
  }
  // The second time is one millisecond after 'last', so nothing is left to find.
  expect([await states(1_000_000), await states(1_000_003)]).toEqual([
    [true, true, true],
    [false, false, false],
  ])
  await database.dbClient.execUpdate('UPDATE newMessage SET read = 1', {})
  // Reading clears both unread answers, but what the followed member wrote is still there.
  expect(await states(1_000_000)).toEqual([false, true, false])
})
