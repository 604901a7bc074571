/*
 * Drives the urgent operations of the message manager against a real test database and a fake
 * service. Entries go in through processUrgentInfo, and the tests then look at the stored rows, at
 * the requests that the fake service recorded and at the cached conversation. Fresh values of
 * `world`, `file` and `messages` are set before each test, so helpers must read them when they
 * run. Where an answer matters, a test either sets it beforehand in `world.answers` or calls the
 * recorded request's `success` or `error` by hand, which lets it choose what happens in between.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openDatabase } from '#im/database/testing/openDatabase'
import { KWIMCache } from '..'
import { onTransparentMessage } from '../intake/pushes'
import { createTestCache } from '../testing/testCache'

const group = 'g1.zeq.drumlet@conference.im.test'
const day = 86_400_000

let world: ReturnType<typeof createTestCache>
let file: ReturnType<typeof openDatabase>
let messages: ReturnType<typeof KWIMCache.getMessageManager>

beforeEach(() => {
  file = openDatabase()
  world = createTestCache({ DBManager: file.DBManager })
  messages = KWIMCache.getMessageManager()
})
afterEach(() => file.close())

const now = Date.now()
/**
 * By default one unread urge at `now`. The tests on late answers vary `dingTs`, because it is
 * compared with the time of reading.
 */
const entry = (packetId: string, unread = 1, dingTs = now) => ({ chatId: group, packetId, unread, dingTs })
/**
 * Stores the message itself, which an urgent entry lacks. Fields in `given` come last and so
 * replace the defaults.
 */
const store = (id: string, given: object = {}) =>
  file.DBManager.message.insertMessage({
    id,
    type: 'groupchat',
    oppositeId: 'g1',
    sender: '1002',
    content: JSON.stringify({ content: id }),
    contentType: 2,
    ts: now,
    sessionVersion: 1,
    ...given,
  })

test('what others urge the user to read is stored, and asked for once for each conversation', async () => {
  // Replaced so that the arguments can be checked and no request goes out.
  const getUpdateMessages = vi.spyOn(messages, 'getUpdateMessages').mockImplementation(() => {})
  const callback = () => {}
  // What the user himself urges is stored, but needs no request for messages.
  await messages.processUrgentInfo({ dingMsg: [entry('own')] }, callback)
  expect(getUpdateMessages).not.toHaveBeenCalled()
  await messages.processUrgentInfo({ bedingMsg: [entry('a', 2), entry('b', 0)] }, callback)
  // Two entries of one conversation make one request, and its `unread` is the larger of 2 and 0,
  // not their sum.
  const request = { chatId: group, packetIds: ['a', 'b'], msgType: 1, unread: 2 }
  expect(getUpdateMessages).toHaveBeenCalledWith([request], callback, 1)
  expect(file.rows('SELECT id, oppositeId, type, flag, unreadNum FROM messageUrgent ORDER BY id')).toEqual([
    { id: 'a', oppositeId: 'g1', type: 'groupchat', flag: 'beding', unreadNum: 2 },
    { id: 'b', oppositeId: 'g1', type: 'groupchat', flag: 'beding', unreadNum: 0 },
    { id: 'own', oppositeId: 'g1', type: 'groupchat', flag: 'ding', unreadNum: 1 },
  ])
})

test('urgent messages are listed until they are read, revoked or a week old', async () => {
  vi.spyOn(messages, 'getUpdateMessages').mockImplementation(() => {})
  await Promise.all([store('read'), store('unread'), store('revoked', { contentType: 13 }), store('old')])
  // One entry for each case: nothing unread, still unread, a revoked message, an urge eight days
  // old, and one whose message was never stored.
  const urgent = [
    entry('read', 0),
    entry('unread'),
    entry('revoked'),
    entry('old', 1, now - 8 * day),
    entry('gone'),
  ]
  await messages.processUrgentInfo({ bedingMsg: urgent })
  const { read, unread } = await messages.getUrgents()
  expect([read.map(({ id }) => id), unread.map(({ id }) => id)]).toEqual([['read'], ['unread']])
  // Listing builds messages from the rows without caching them, so the manager stays empty.
  expect([await messages.getUrgentCount(), messages.length]).toEqual([1, 0])
})

test('what is urgent in a conversation that was left meanwhile does not come back', async () => {
  await messages.processUrgentInfo({ dingMsg: [entry('left')] })
  // The row exists but the message is not cached, and attaching the urgent details must not create
  // it.
  await messages.filterUrgentMsg(['left'])
  expect(messages.length).toBe(0)
})

test('opening a conversation reports its urgent messages as read', async () => {
  vi.spyOn(messages, 'getUpdateMessages').mockImplementation(() => {})
  world.answers.chat.markUrgentMessageRead = ({ success }) => success?.({})
  // Nothing is stored as urgent yet, so no request may go out.
  await messages.markUrgentMessageRead({ type: 'groupchat', chatId: 'g1' })
  expect(world.askedFor('markUrgentMessageRead')).toEqual([])

  await store('a')
  await messages.processUrgentInfo({ bedingMsg: [entry('a')] })
  const conversation = KWIMCache.getDigestManager().updateCache({
    id: 'g1',
    type: 'groupchat',
    urgentVersion: 1,
  })
  const resetUrgentVersion = vi.spyOn(
    conversation as { resetUrgentVersion(version: number): void },
    'resetUrgentVersion',
  )
  // The count is taken at the very moment the version is reset. It gives 0 only if the rows were
  // marked as read before that; with the steps swapped, a listener would still count 1.
  let counted: Promise<number> | undefined
  resetUrgentVersion.mockImplementation(() => void (counted = messages.getUrgentCount()))
  const success = vi.fn()
  await messages.markUrgentMessageRead({ type: 'groupchat', chatId: 'g1', success })
  // The service's answer comes at once, but the handler still waits for the database before it
  // calls `success`.
  await vi.waitFor(() => expect(success).toHaveBeenCalled())
  expect(world.askedFor('markUrgentMessageRead')).toMatchObject([{ chatId: group, dingPackets: ['a'] }])
  expect(resetUrgentVersion).toHaveBeenCalledWith(0)
  expect([success.mock.calls, await counted]).toEqual([[[{}]], 0])
})

test('what was read without a connection is told later, and calls no more for the user', async () => {
  vi.spyOn(messages, 'getUpdateMessages').mockImplementation(() => {})
  await store('a')
  await messages.processUrgentInfo({ bedingMsg: [entry('a')] })
  const onUrgentBedingRead = vi.fn()
  KWIMCache.callbacks = { onUrgentBedingRead }
  await messages.markUrgentMessageRead({ type: 'groupchat', chatId: 'g1' })
  // The page hears of the reading before the service has answered.
  expect(onUrgentBedingRead).toHaveBeenCalledWith({ type: 'beDingRead', packetIds: ['a'] })
  const asked = () => world.askedFor('markUrgentMessageRead')
  // The first attempt fails, and within the ten seconds that pass next a second one is made, hence
  // two requests.
  asked()[0]!.error!('offline' as never)
  await world.pass(10_000)
  expect(asked()).toHaveLength(2)

  // the client may end before
  asked()[1]!.error!('offline' as never)
  // A new cache over the same database and the same kept receipts, as after a restart. What was
  // read can then be known from the kept receipt alone.
  world = createTestCache({ DBManager: file.DBManager, surroundings: { kept: world.cache.kept } })
  messages = KWIMCache.getMessageManager()
  await messages.takeKeptReceipts()
  expect(asked()).toMatchObject([{ chatId: group, dingPackets: ['a'] }])
  // Once the service has heard it, the rows are marked as read and the receipt is dropped, so that
  // it is not sent again.
  asked()[0]!.success!({} as never)
  await vi.waitFor(async () => expect(await messages.getUrgentCount()).toBe(0))
  expect(await world.cache.kept.everything()).toEqual([])
})

test('what is urgent since stays so when the service hears late of what was read', async () => {
  vi.spyOn(messages, 'getUpdateMessages').mockImplementation(() => {})
  for (const id of ['a', 'again', 'new']) await store(id)
  await messages.processUrgentInfo({ bedingMsg: [entry('a'), entry('again')] })
  const success = vi.fn()
  await messages.markUrgentMessageRead({ type: 'groupchat', chatId: 'g1', success })
  // These urges are a minute younger than the reading, so "again" loses its read mark while the
  // request is still open.
  await messages.processUrgentInfo({ bedingMsg: ['again', 'new'].map(id => entry(id, 1, now + 60_000)) })
  const conversation = KWIMCache.getDigestManager().updateCache({
    id: 'g1',
    type: 'groupchat',
    urgentVersion: 2,
  })
  // The request named "a" and "again", but only "a" may be marked as read now. "again" and "new"
  // remain, which gives the count of 2 and keeps the version at 2.
  world.askedFor('markUrgentMessageRead')[0]!.success!({} as never)
  await vi.waitFor(() => expect(success).toHaveBeenCalled())
  expect([conversation, await messages.getUrgentCount()]).toMatchObject([{ urgentVersion: 2 }, 2])
})

/**
 * Two ways to learn that the user has read a message. They are functions because `messages` and
 * `world` have no value until a test has begun.
 */
const reads: [place: string, read: () => Promise<void>][] = [
  [
    'here',
    async () => {
      await messages.markUrgentMessageRead({ type: 'groupchat', chatId: 'g1' })
      world.askedFor('markUrgentMessageRead')[0]!.success!({} as never)
    },
  ],
  [
    'on the phone',
    async () =>
      onTransparentMessage({
        id: '',
        type: 'chat',
        from: '1001',
        to: '1001',
        category: 'beDingRead',
        attributes: { packetIds: ['a'] },
      }),
  ],
]

test.each(reads)(
  'an answer from before a message was read %s does not mark it as urgent again',
  async (_, read) => {
    // Puts the service's clock a second ahead, so the reading is dated after the urge at `now` and
    // before the one at `now + 2000`.
    messages.noteServiceTime(now + 1000)
    await store('a')
    const entries = { bedingMsg: [entry('a')] }
    await messages.processUrgentInfo(entries)
    const conversation = KWIMCache.getDigestManager().updateCache({
      id: 'g1',
      type: 'groupchat',
      urgentVersion: 1,
    })
    await read()
    await vi.waitFor(async () => expect(await messages.getUrgentCount()).toBe(0))
    // This answer belongs to the request made before the reading. Neither its version 1 nor the
    // repeated entries may undo the reading.
    world.askedFor('getUpdateMessages')[0]!.success!({}, { [group]: 1 })
    await messages.processUrgentInfo(entries)
    expect([conversation, await messages.getUrgentCount()]).toMatchObject([{ urgentVersion: 0 }, 0])

    // A later urge than the reading counts again, so the read mark does not silence a message for
    // good.
    await messages.processUrgentInfo({ bedingMsg: [entry('a', 1, now + 2000)] })
    expect(await messages.getUrgentCount()).toBe(1)
  },
)

test('loaded messages learn who has read what the user urged', async () => {
  // More than the hundred that are asked about at once.
  const ids = Array.from({ length: 150 }, (_, n) => `m${n}`)
  await messages.processUrgentInfo({ dingMsg: ids.map(id => entry(id, 3)) })
  world.answers.chat.getUrgentMessageReadState = ({ success }) =>
    success?.({ list: [{ packetId: 'm0', unread: ['1002.zeq.drumlet@im.test'], read: [] }] })
  // Details are attached to cached messages only, so these must be there before filterUrgentMsg
  // runs.
  for (const id of ids) messages.updateCache({ id })
  // he was urged again from the phone since he has read it
  await KWIMCache.database.urgent.updateUrgent([{ id: 'm0', readList: ['1002'], unreadList: [] }])
  await messages.filterUrgentMsg(ids)
  // Of the 150 messages, the first hundred are asked about.
  expect(world.askedFor('getUrgentMessageReadState')[0]?.dingPackets).toHaveLength(100)
  // Member 1002 was already a reader when the question was asked, so the answer that calls him
  // unread wins. Had he been added while it was under way, he would have stayed a reader.
  expect(messages.get('m0')?.urgentInfo).toMatchObject({
    dingType: 'ding',
    readList: [],
    unreadList: ['1002'],
    unreadNum: 1,
  })
  // The rows are written without anybody waiting for them, so time must pass before they are
  // looked at.
  await world.pass()
  expect(file.rows("SELECT unreadNum, unreadList FROM messageUrgent WHERE id = 'm0'")).toEqual([
    { unreadNum: 1, unreadList: '["1002"]' },
  ])
})

// The service can answer a request and still refuse the urge; then the `error` callback gets the
// answer.
test.each([
  ['success', ['success']],
  ['fail', ['error']],
])('an urge that the service answers with %s is told so', (result, told) => {
  const heard: string[] = []
  world.answers.chat.urgentMessage = ({ success }) => success?.({ result })
  messages.urgentMessage({
    reqParams: { type: 'chat', chatId: '1002', packetId: 'm1', sessionVersion: 1 },
    success: () => void heard.push('success'),
    // Counts the error only if the answer is passed along with it.
    error: answer => void (answer && heard.push('error')),
  })
  expect([heard, world.askedFor('urgentMessage')[0]?.chatId]).toEqual([told, '1002.zeq.drumlet@im.test'])
})
