/*
 * Runs the digest manager against a faked database and service, and checks which version ranges it
 * asks for and what it stores afterwards. The setup before a test renews the cache, the marks and
 * the list of pulls. A pull is merely recorded, so it stays open until the test calls its
 * `success`, `saveFinish` or `error`. Questions about versions and visibility are answered by hand
 * too, through `world.askedFor`. That lets a test change or remove a conversation between a
 * question and its answer.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ServiceError } from '#http/serviceError'
import { KWIMCache } from '..'
import type { VersionSlice } from '../messages/records'
import { createTestCache } from '../testing/testCache'

let world: ReturnType<typeof createTestCache>
let digests: ReturnType<typeof KWIMCache.getDigestManager>
/** Conversation → up to which version its messages are here. */
let marks: Record<string, string>
/** The pulls that the service was asked for. */
let pulls: VersionSlice[]

beforeEach(() => {
  marks = {}
  pulls = []
  world = createTestCache({
    database: {
      manager: {
        // The arrow functions look up `marks` when they are called, so they see what `bring` puts
        // there later. A keyword without a mark reads as an empty string.
        readCaches: async keywords => new Map(keywords.map(keyword => [keyword, marks[keyword] ?? ''])),
        saveCache: async ({ keyword, value }) => void (marks[keyword] = String(value)),
      },
    },
  })
  digests = KWIMCache.getDigestManager()
  // The mock answers nothing by itself. Without a test calling the callbacks in the recorded pull,
  // the range counts as still being fetched.
  vi.spyOn(KWIMCache.getMessageManager(), 'getRemoteMessage').mockImplementation(
    pull => void pulls.push(pull),
  )
})

const ranges = () => pulls.map(({ startVersion, endVersion }) => [startVersion, endVersion])
const deleted = () => world.callsOf('message.deleteMessageByRangeVersion')
/**
 * Holds just the id and the version, and `as never` lets it pass for a full message.
 */
const parsed = (sessionVersion: number) => ({ id: `m${sessionVersion}`, sessionVersion }) as never

describe('missing messages', () => {
  const summary = (sessionVersion: number, type = 'chat') => ({
    id: '1002',
    type,
    sessionVersion,
    readedVersion: 1,
  })
  // Sets the stored mark to `pulled`, reports `newest` as the service's version and lets the
  // resulting requests go out. It returns before any pull is answered, so the caller decides how
  // they end. `removed` is passed on as the second argument of `offlineMessages`.
  async function bring(pulled: number, newest: number, removed?: number) {
    marks['1002_1'] = String(pulled)
    const callback = vi.fn()
    await digests.offlineMessages(summary(newest), removed, callback)
    await world.pass(10)
    return callback
  }

  test('are looked for in all conversations of a sign-in at once', async () => {
    // The calls are not awaited, so three conversations are waiting when the marks are read. That
    // is what lets one `readCaches` take all three keywords.
    for (const id of ['a', 'b', 'c']) void digests.offlineMessages({ ...summary(3), id })
    await world.pass(10)
    expect(world.callsOf('manager.readCaches')).toEqual([['a_1', 'b_1', 'c_1']])
    expect(pulls).toHaveLength(3)
  })

  test.each([
    [
      0,
      450,
      [
        [250, 450],
        [50, 250],
        [0, 50],
      ],
    ],
    [
      100,
      600,
      [
        [400, 600],
        [200, 400],
        [100, 200],
      ],
    ],
    [100, 601, [[581, 601]]],
    [5, 5, []],
    [6, 5, []],
  ])('from %s to %s come in slices, the newest first, unless they are too many', async (from, to, slices) => {
    // Slices span at most 200 versions and are cut from the newest end: 0 to 450 gives 250–450,
    // 50–250 and the rest, 0–50. A gap of exactly 500 is still sliced (100 to 600), while 501 (100
    // to 601) asks for the last 20 versions alone.
    const callback = await bring(from, to)
    expect(ranges()).toEqual(slices)
    // With nothing answered yet, the callback has run just where both versions are equal. A mark
    // ahead of the service, 6 against 5, causes neither a pull nor a call.
    expect(callback).toHaveBeenCalledTimes(from === to ? 1 : 0)
    // The cut ends where the one pull began: 601 - 20 = 581.
    const cut = { oppositeId: '1002', startVersion: 1, endVersion: 581 }
    // Deleting before the answer would leave the conversation empty if the pull failed, so nothing
    // may be gone at this point.
    expect(deleted()).toEqual([])
    // what is older goes once the newest are here
    pulls[0]?.saveFinish!({ list: [] })
    expect(deleted()).toEqual(to - from > 500 ? [cut] : [])
  })

  test('are looked through for a mention where there are too many of a group', async () => {
    const mentions = { g1: 450 }
    // Start of the range answered last. Infinity keeps the mention at 450 out of the faked
    // database until a pull has reached below it.
    let first = Infinity
    world.answers.database.message = {
      getUnreadCalls: async ({ ids }) =>
        Object.entries(mentions)
          .filter(([id, version]) => ids.includes(id) && version > first)
          .map(([id, atVersion]) => ({ id, atVersion, followVersion: 0 })),
    }
    digests.updateCache({ id: 'g1', type: 'groupchat', sessionVersion: 900, readedVersion: 5 })
    await digests.offlineMessages({ id: 'g1', type: 'groupchat', sessionVersion: 900, readedVersion: 5 })
    await world.pass(10)
    // Answering one pull brings on the next, so the length is read afresh in each round. The loop
    // ends when an answer leads to no further pull.
    for (let answered = 0; answered < pulls.length; answered++) {
      const { startVersion = 0, success, saveFinish } = pulls[answered]!
      first = startVersion
      success!({ list: [undefined] })
      saveFinish!({ list: [undefined] })
      await world.pass(10)
    }
    // After the newest 20, the search goes back in steps of 200. The mention at 450 is not above
    // 480, so one more step is needed; it is above 280, and the search stops there.
    expect(ranges()).toEqual([
      [880, 900],
      [680, 880],
      [480, 680],
      [280, 480],
    ])
    expect(digests.getConversation('g1')?.atVersion).toBe(450)
  })

  test('are not those that have arrived since the last pull', async () => {
    // Stands for the version up to which the stored messages have no gap, which may be ahead of
    // the mark.
    let stored = 850
    world.answers.database.message = { getUnbrokenVersion: async () => stored }
    await bring(100, 900)
    // Counted from the mark, the gap would be 800 and lead to a cut. Counted from 850 it is 50, so
    // one short pull is enough, nothing is deleted and the mark moves up to 850.
    expect([ranges(), deleted(), marks['1002_1']]).toEqual([[[850, 900]], [], '850'])
    stored = 901
    // With 901 stored nothing is missing up to 900. The callback runs once without a message, no
    // second pull goes out, and the mark becomes the version asked for, 900, not 901.
    expect((await bring(100, 900)).mock.calls).toEqual([[]])
    expect([pulls.length, marks['1002_1']]).toEqual([1, '900'])
  })

  test('are known to be here once every slice is', async () => {
    // Gives two slices, 100–300 and 0–100.
    const callback = await bring(0, 300)
    pulls[0]!.success!({ list: [parsed(300), undefined] })
    // The first slice already hands over the newest message, but the mark has to stay at 0. Moving
    // it now would hide versions 0 to 100 from later pulls if the second slice failed.
    expect([callback.mock.calls, marks['1002_1']]).toEqual([[[parsed(300)]], '0'])
    pulls[1]!.success!({ list: [parsed(100)] })
    expect([callback.mock.calls.length, marks['1002_1']]).toEqual([1, '300'])
  })

  test('are asked for until the service has them, unless it refuses; what is stored stays', async () => {
    // Fails the latest pull with this status, waits long enough for a repeat and returns how many
    // pulls there have been.
    const fail = async (status: number) => {
      pulls.at(-1)!.error!(new ServiceError({ code: status, message: '', response: { status } }))
      await world.pass(60_000)
      return pulls.length
    }
    await bring(10, 20)
    // The same range is still being fetched, so asking again must not double the pull.
    await digests.offlineMessages(summary(20))
    await world.pass(400)
    expect(pulls).toHaveLength(1)
    // The awaits in the array run from left to right, and each of these four statuses leads to one
    // more pull.
    const asked = [await fail(503), await fail(503), await fail(429), await fail(500)]
    expect(asked).toEqual([2, 3, 4, 5])
    // A refusal is repeated twice, with the mark still at 10. After the third 403 no pull follows
    // and the mark goes to 20, so the refused range is not asked for again.
    expect([await fail(403), await fail(403), marks['1002_1']]).toEqual([6, 7, '10'])
    expect([await fail(403), marks['1002_1'], deleted()]).toEqual([7, '20', []])
  })

  test('give the row another text when the newest one was deleted', async () => {
    const shown = vi.spyOn(digests, 'getLocalDigest').mockResolvedValue()
    // Nothing is missing here, so the new text is looked up without a pull. In the second case, 4
    // to 5, it has been looked up again once the pull is saved.
    await bring(5, 5, 1)
    expect(shown).toHaveBeenCalledTimes(1)
    await bring(4, 5, 1)
    pulls[0]!.saveFinish!({ list: [] })
    expect(shown).toHaveBeenCalledTimes(2)
  })

  test('of a user who has left are nobody’s', async () => {
    const callback = await bring(0, 300)
    // Leaving with both pulls open: a late success may not reach the callback or the mark, and a
    // late error may not cause a repeat.
    digests.destory()
    pulls[0]!.success!({ list: [parsed(300)] })
    pulls[1]!.error!('signed out')
    await world.pass(10)
    expect([callback.mock.calls, marks['1002_1'], pulls.length]).toEqual([[], '0', 2])
    await bring(0, 300)
    // Two new pulls join the two old ones, so the abandoned range does not count as still being
    // fetched.
    expect(pulls).toHaveLength(4)
  })
})

describe('versions', () => {
  const address = (id: string, type?: 'groupchat' | 'pubaccount') =>
    KWIMCache.chat.getJIDUtil().buildConversationJID(id, type)

  test('are asked for by the address of the conversation', () => {
    const [success, error] = [vi.fn(), vi.fn()]
    digests.getDigestVersion({ oppositeId: 'p1', type: 'pubaccount', success })
    const [asked] = world.askedFor('getDigestVersion')
    expect(asked!.ids).toEqual([address('p1', 'pubaccount')])
    const version = { readVersion: 1, sessionVersion: 2 }
    // The answer is keyed by address, while the caller receives the bare version of its one
    // conversation.
    asked!.success!({ [asked!.ids[0]!]: version })
    expect(success).toHaveBeenCalledExactlyOnceWith(version)
    // Without an id no question is sent, and `error` runs at once with no argument.
    digests.getDigestVersion({ oppositeId: '', type: 'chat', error })
    expect(error).toHaveBeenCalledExactlyOnceWith()
  })

  test('are compared for the newest conversations that the service did not name', async () => {
    KWIMCache.getGroupManager().updateCache({ id: 'g1', name: '群', groupAssistant: true })
    digests.updateCache({ id: 'g1', type: 'groupchat', dateline: 5, sessionVersion: 2 })
    // The index serves as dateline: 1002 gets 0, 1003 gets 1 and named gets 2, all older than g1
    // with 5.
    for (const [dateline, id] of ['1002', '1003', 'named'].entries()) {
      digests.updateCache({ id, type: 'chat', dateline })
    }
    digests.updateCache({ id: 'notify_app', type: 'pubaccount' })
    // 500 - 500 leaves no room for a comparison, so the promise resolves without a question.
    await digests.checkloclaDigestIsNeedUpdate({ remoteExistDigestIds: Array(500).fill('named') })
    expect(world.askedFor('getDigestVersion')).toEqual([])

    // 500 - 498 leaves two places. They go to g1 and 1003, because named is already known and 1002
    // is the oldest. The promise is not awaited, as it waits for the answer given below.
    void digests.checkloclaDigestIsNeedUpdate({ remoteExistDigestIds: Array(498).fill('named') })
    const [asked] = world.askedFor('getDigestVersion')
    expect(asked!.ids).toEqual([address('g1', 'groupchat'), address('1003')])
    asked!.success!({ [asked!.ids[0]!]: { readVersion: 2, sessionVersion: 4 } })
    await world.pass(10)
    expect(pulls).toMatchObject([{ id: 'g1', type: 'groupchat', readedVersion: 2, endVersion: 4 }])
    pulls[0]!.success!({ list: [] })
    // Unread is 4 - 2 = 2, though the pull brought no message.
    expect(digests.get('g1')).toMatchObject({ sessionVersion: 4, readedVersion: 2, unreadNum: 2 })
    expect(world.callsOf('digest.updateDigestInfo')).toMatchObject([{ id: 'g1', sessionVersion: 4 }])
  })

  test('that come late take back nothing that is stored of what was read or written since', async () => {
    digests.updateCache({ id: '1002', type: 'chat', sessionVersion: 4, readedVersion: 1 })
    // Asks for the versions, applies `since` while the question is open, then gives the outdated
    // answer of 1 read and 4 written. `pop` takes the pull out, so the next round finds its own.
    const compare = async (since: object) => {
      void digests.checkloclaDigestIsNeedUpdate({})
      digests.updateCache({ id: '1002', type: 'chat', ...since })
      const asked = world.askedFor('getDigestVersion').at(-1)!
      asked.success!({ [address('1002')]: { readVersion: 1, sessionVersion: 4 } })
      await world.pass(10)
      pulls.pop()?.success!({ list: [] })
      return world.callsOf('digest.updateDigestInfo').length
    }
    await compare({ readedVersion: 4 })
    expect(world.callsOf('digest.updateDigestInfo')).toMatchObject([{ sessionVersion: 4, readedVersion: 4 }])
    // The entry is at 5 and the answer at 4, so the full row is not written a second time. The
    // read version alone is stored, still 4 from the first round.
    expect(await compare({ sessionVersion: 5 })).toBe(1)
    expect(world.callsOf('digest.updateReadVersion')).toEqual([{ room: '1002', readedVersion: 4 }])
  })

  test('leave a digital assistant what it is', async () => {
    const assistant = digests.updateCache({ id: 'copilot-daily', type: 'digitalAiAssistantDigest' })!
    void digests.checkloclaDigestIsNeedUpdate({})
    const [asked] = world.askedFor('getDigestVersion')
    // Versions of 0 leave nothing to pull, and the entry must keep its type although the answer
    // passes through the code shared with ordinary chats.
    asked!.success!({ [asked!.ids[0]!]: { readVersion: 0, sessionVersion: 0 } })
    await world.pass(10)
    expect([assistant.type, pulls]).toEqual(['digitalAiAssistantDigest', []])
  })

  test('that come late bring back no conversation that has gone', async () => {
    digests.updateCache({ id: '1002', type: 'chat', dateline: 1 })
    // Sends the question and returns the function that answers it, so that something can happen in
    // between.
    const answer = async () => {
      void digests.checkloclaDigestIsNeedUpdate({})
      const [asked] = world.askedFor('getDigestVersion').slice(-1)
      return () => asked!.success!({ [address('1002')]: { readVersion: 1, sessionVersion: 4 } })
    }
    const first = await answer()
    first()
    await world.pass(10)
    // Removed while the pull is open: its answer may not put the conversation back.
    digests.removeCache('1002')
    pulls[0]!.success!({ list: [] })
    expect(digests.length).toBe(0)

    digests.updateCache({ id: '1002', type: 'chat', dateline: 1 })
    const second = await answer()
    // Here the session ends before the versions arrive, so not even a pull may start. The one
    // counted below is from the first half.
    digests.destory()
    second()
    await world.pass(10)
    expect(pulls).toHaveLength(1)
  })

  test('are asked for in slices, of which one may fail', async () => {
    const ids = Array.from({ length: 150 }, (_, id) => address(String(id)))
    const answer = digests.getVersionsByBatch({ localDigestIds: ids })
    // Both questions are already out before anything is awaited, 100 addresses and the remaining
    // 50.
    const asked = world.askedFor('getDigestVersion')
    expect(asked.map(query => query.ids.length)).toEqual([100, 50])
    asked[0]!.error!('offline')
    asked[1]!.success!({ [ids[100]!]: { readVersion: 1, sessionVersion: 2 } })
    // The failed slice costs its own 100 conversations and sets the flag. The other slice still
    // counts, with its key turned from an address back into the id 100.
    expect(await answer).toEqual({
      versions: { 100: { readVersion: 1, sessionVersion: 2 } },
      requestError: true,
    })
    expect(await digests.getVersionsByBatch({})).toBeUndefined()
  })
})

test('messages for other members alone are not unread', () => {
  KWIMCache.getGroupManager().updateCache({ id: 'g1', name: '群' })
  digests.updateCache({ id: 'g1', type: 'groupchat', sessionVersion: 4, readedVersion: 1 })
  // An empty list sends no question, which is why a single one is found below.
  digests.requestDigestVisible({ list: [] })
  const range = { chatId: 'g1.zeq.drumlet@conference.im.test', startVersion: 1, endVersion: 4 }
  digests.requestDigestVisible({ list: [range] })
  const [asked, ...others] = world.askedFor('getGroupMsgVisibles')
  expect([asked!.list, others]).toEqual([[range], []])
  // one that came after the question
  digests.updateCache({ id: 'g1', type: 'groupchat', sessionVersion: 5, unreadNotVisibleMsgIds: { m5: 5 } })
  // Gives m2, m3 and m4 the versions 2 to 4. The first is visible to the user, the second to
  // somebody else, and the third names nobody, which counts as hidden too.
  const messages = [{ visibles: ['1001'] }, { visibles: ['1002'] }, {}].map((given, n) => ({
    packetId: `m${n + 2}`,
    sessionVersion: n + 2,
    ...given,
  }))
  asked!.success!({ [range.chatId]: messages as never })
  // The answer adds m3 and m4 to m5 instead of replacing it. Versions 2 to 5 are four messages
  // after the read one, and three of them are hidden, so one is unread.
  const unreadNotVisibleMsgIds = { m3: 3, m4: 4, m5: 5 }
  expect(digests.get('g1')).toMatchObject({ unreadNum: 1, unreadNotVisibleMsgIds })
  expect(world.callsOf('digest.updateDigestUnreadNotVisibleMsgIds')).toEqual([
    { room: 'g1', unreadNotVisibleMsgIds },
  ])
  digests.removeCache('g1')
  // The same answer once more, now for a removed group, which must not come back into the list.
  asked!.success!({ [range.chatId]: messages as never })
  expect(digests.get('g1')).toBeUndefined()
})
