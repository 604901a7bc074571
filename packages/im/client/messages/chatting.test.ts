/*
 * Runs two members, 1001 as writer and 2003 as reader, against one started service, and follows
 * messages from sending through the hooks into each member's store. Service, members and mocks are
 * shared, so the tests depend on their order: the first expects empty conversations, and the last
 * compares a new client with what the earlier ones left behind.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Service, startService } from '#service'
import { createStoringMember, type StoringMember } from '../testing/storingMember'
import type { DigestSummary, ParsedMessage } from '../types'

const hooksOf = () => ({
  onMessage: vi.fn<(message: ParsedMessage, summary: DigestSummary) => void>(),
  onReceipts: vi.fn(),
})
const [writerHooks, readerHooks] = [hooksOf(), hooksOf()]
let service: Service
let writer: StoringMember
let reader: StoringMember
beforeAll(async () => {
  service = await startService({ conversations: false })
  writer = createStoringMember(service, 1001, writerHooks)
  reader = createStoringMember(service, 2003, readerHooks)
  await Promise.all([writer.signIn(), reader.signIn()])
})
// Both members leave before the service they are connected to stops.
afterAll(async () => {
  writer.leave()
  reader.leave()
  await service.stop()
})

/** What the reader's client heard last, once it has heard a message with this id. */
async function received(id: string) {
  // Searches all calls so far, so a message that came before the wait is found too. The calls pile
  // up across tests, which is why each test needs an id of its own.
  const find = () =>
    readerHooks.onMessage.mock.calls.map(([message]) => message).find(message => message.id === id)
  await vi.waitFor(() => expect(find()).toBeDefined())
  return find()!
}

test('a text arrives, is stored on both sides, and its reader says so', async () => {
  writer.chat.sendTextMessage({ id: 'text', to: '2003', msg: '你好 👋' })
  const message = await received('text')
  expect(message).toMatchObject({
    from: '1001',
    to: '2003',
    resource: 'pc-v2.8',
    data: { content: '你好 👋' },
  })
  // Hearing a message does not prove that it is stored, so both stores are polled.
  await vi.waitFor(() => expect(writer.messagesWith('2003')).toHaveLength(1))
  await vi.waitFor(() => expect(reader.messagesWith('1001')).toHaveLength(1))
  const [own, other] = [writer.messagesWith('2003')[0], reader.messagesWith('1001')[0]]
  expect(own).toMatchObject({ id: 'text', sender: '1001', matchText: '你好 👋', sessionVersion: 1 })
  // The two rows may differ in nothing but `oppositeId`, which names the other side as each member
  // sees it.
  expect(other).toEqual({ ...own, oppositeId: '1001' })

  reader.chat.sendReadedReceiptsPacket(message.data.receipt!)
  // The receipt runs against the message, from 2003 to 1001, and state 2 is what
  // `sendReadedReceiptsPacket` puts in.
  const read = { id: 'text', state: 2, from: '2003', to: '1001', type: 'chat', sessionVersion: 1 }
  await vi.waitFor(() => expect(writerHooks.onReceipts).toHaveBeenCalledWith(expect.objectContaining(read)))
})

test('a group hears of a mention, and its writer who has read it', async () => {
  const group = service.control.createGroup({ name: '周会', owner: 1001, members: [2003] })
  writer.chat.sendMessage({
    id: 'mention',
    to: group.id,
    type: 'groupchat',
    content: '@小李',
    atuser: ['2003'],
  })
  const message = await received('mention')
  expect(message).toMatchObject({ from: { room: group.id, roster: '1001' }, data: { atuser: ['2003'] } })
  reader.chat.sendReadedReceiptsPacket(message.data.receipt!)
  const { sessionVersion } = message
  // The range ends at the mention's own version and starts one below: version 5 would give 4 to 5.
  const figures = { id: group.id, startVersion: sessionVersion - 1, endVersion: sessionVersion }
  // Asks anew on each try, since the receipt may not be counted yet. Exactly one entry must come
  // back.
  await vi.waitFor(async () =>
    expect(await writer.ask('getMessageStatRead', figures)).toMatchObject([{ id: 'mention', readCount: 1 }]),
  )
  expect(await writer.ask('getMessageReadMem', { id: 'mention', to: group.id })).toMatchObject({
    readMem: ['2003'],
  })
})

test('an assistant answers', async () => {
  reader.chat.sendTextMessage({ id: 'question', to: 'ipa_8001', type: 'pubaccount', msg: '报销' })
  // Two rows are the question and its answer, in that order.
  await vi.waitFor(() => expect(reader.messagesWith('ipa_8001')).toHaveLength(2))
  const [question, answer] = reader.messagesWith('ipa_8001')
  expect(question).toMatchObject({ id: 'question', sender: '2003', content: '报销' })
  expect(answer).toMatchObject({ sender: 'ipa_8001', matchText: expect.stringContaining('报销流程') })
})

test('a long text arrives whole', async () => {
  // Five characters repeated 2000 times make 10,000.
  const text = '很长的话。'.repeat(2000)
  writer.chat.sendTextMessage({ id: 'long', to: '2003', msg: text })
  // The hook gets only the first 50 characters, ten repetitions, followed by dots.
  expect(await received('long')).toMatchObject({
    isLargeText: 1,
    data: { content: `${text.slice(0, 50)}...` },
  })
  for (const rows of [() => reader.messagesWith('1001'), () => writer.messagesWith('2003')]) {
    await vi.waitFor(() => {
      // Until the row has its whole text, '{}' is parsed instead, the comparison fails and
      // `waitFor` tries again.
      const whole = rows().find(({ id }) => id === 'long')?.largeTextContent ?? ''
      expect(JSON.parse(whole || '{}')).toMatchObject({ content: text })
    })
  }
})

test('an empty database fills with the same messages', async () => {
  const { list } = await writer.ask<{ list: { id: string; type: string }[] }>('getRecentDigest')
  // The assistant was asked by the reader, so the writer has just these two conversations. Sorting
  // makes their order irrelevant.
  expect(list.map(({ type }) => type).sort()).toEqual(['chat', 'groupchat'])
  // A second client of the same user, whose store starts empty.
  const again = createStoringMember(service, 1001)
  await again.signIn()
  for (const { id, type } of list) {
    await again.ask('getHistoryMessage', { id, type })
    await vi.waitFor(() => expect(again.messagesWith(id)).toEqual(writer.messagesWith(id)))
  }
  // `afterAll` does not know this client, so it leaves here.
  again.leave()
})
