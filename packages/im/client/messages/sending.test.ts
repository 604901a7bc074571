/*
 * Follows messages from the chat's send methods to the wire, and the server's replies back to the
 * stored rows, the callbacks and onReceipts. A test client with a clock moved by hand, a link that
 * records packets and a mocked upload stands in for the surroundings. Tests call a send method,
 * let sent() bring the packet through the queue, and deliver replies on the link where storing or
 * reporting matters. The client is made anew and signed in before each test, while the mocks are
 * shared and reset.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { openDatabase } from '#im/database/testing/openDatabase'
import { OPCODE } from '../opcode'
import { createTestClient, type TestClient } from '../testing/testClient'

const hooks = { onReceipts: vi.fn() }
/**
 * Takes the place of the HTTP post that uploads long texts. After the reset it returns undefined
 * until a test gives it an answer.
 */
const upload = vi.fn()
const plainHttp = { post: upload as never }
let client: TestClient
beforeEach(() => {
  hooks.onReceipts.mockReset()
  upload.mockReset()
  // The mocks are reset before the client is built, so calls from an earlier test cannot be
  // counted in this one.
  client = createTestClient(hooks, { given: { plainHttp } })
  client.login()
})

type Content = Record<string, unknown>

/** What is on the wire once the message has had its turn in the queue. */
async function sent() {
  // A real timer, not the client's clock: it lets pending promises settle first, because a message
  // enters the queue only after asynchronous steps.
  await new Promise(done => setTimeout(done))
  // Moves the client's clock far enough for the queue to release what waits in it.
  client.clock.advance(200)
  // Taking empties the link, so a second call shows only what was sent since the first.
  return client.server.link.takeSent().map(({ opcode, content }) => [opcode, content as Content] as const)
}

/**
 * The content of a packet is JSON text; this reads it back for comparison.
 */
const body = (content: unknown) => JSON.parse(String(content)) as Content
/**
 * Expected in the bodies of ordinary messages, beside what the caller gave.
 */
const supply = { version: 2 }

test('a text goes to a person, is stored once the server has it, and leaves the queue', async () => {
  const success = vi.fn()
  client.chat.sendTextMessage({ id: 'm1', to: '2003', msg: '你好', dateline: 1000, success, spaceId: 5 })
  const [[opcode, packet] = []] = await sent()
  expect(opcode).toBe(OPCODE.USER_MESSAGE.SEND)
  // Compared whole, so a field too many fails as well. The receiver is a full address here, and
  // oppositeId the bare id.
  expect(packet).toEqual({
    id: 'm1',
    spaceId: 5,
    type: 'chat',
    contentType: 2,
    dateline: 1000,
    content: JSON.stringify({ content: '你好', supply }),
    to: '2003.zeq.drumlet@im.test',
    receipts: '1',
    oppositeId: '2003',
    from: '1001',
    senderId: '1001.zeq.drumlet@im.test/pc-v2.8',
  })
  // What the sender's screen shows has bare ids and a parsed body, and sessionVersion 0 because
  // the server has not numbered the message yet.
  expect(success.mock.calls[0]![0]).toEqual({
    id: 'm1',
    type: 'chat',
    dateline: 1000,
    sessionVersion: 0,
    data: { contentType: 2, dateline: 1000, content: '你好', supply },
    to: '2003',
    from: '1001',
    resource: 'pc-v2.8',
  })
  // The success callback has already run, yet nothing is stored: the row waits for the server's
  // reply.
  expect(client.rows).toEqual([])

  // The reply's time wins over the draft's: the row goes from 1000 to 1001 and gets version 9.
  const reply = { id: 'm1', state: 1, sessionVersion: 9, dateline: 1001 }
  client.server.link.deliver(OPCODE.RECEIPTS.SEND, reply)
  expect(client.rows).toMatchObject([
    { ...reply, oppositeId: '2003', matchText: '你好', sender: '1001.zeq.drumlet' },
  ])
  expect(hooks.onReceipts).toHaveBeenCalledWith(reply)
  // Long enough for a repetition to show, were the message still in the queue. Other packets may
  // go out meanwhile, which is why the next line looks at this opcode alone.
  client.clock.advance(10_000)
  expect(client.server.link.takeSent().filter(({ opcode: other }) => other === opcode)).toEqual([])
})

const { USER_MESSAGE, CHATGROUP_MESSAGE, PUBACCOUNT_MESSAGE } = OPCODE
// An expected value of undefined means that the packet must not have the field at all. The mention
// and the call to all differ in statRead, 2 against 1, and only the first names its members in
// statMem. For a group, oppositeId is the sender's own id, here 1001.
test.each([
  [
    'a mention',
    { type: 'groupchat', atuser: ['2003'] },
    CHATGROUP_MESSAGE,
    { statRead: 2, statMem: ['2003'], oppositeId: '1001' },
  ],
  [
    'a call to all',
    { type: 'groupchat', atuser: ['im_atall', '2003'] },
    CHATGROUP_MESSAGE,
    { statRead: 1, to: 'x.zeq.drumlet@conference.im.test' },
  ],
  [
    'a file for a group',
    { type: 'groupchat', atuser: ['2003'], contentType: 4 },
    CHATGROUP_MESSAGE,
    { statRead: undefined },
  ],
  [
    'a message to an account',
    { type: 'pubaccount', atuser: ['2003'] },
    PUBACCOUNT_MESSAGE,
    { senderId: '1001.zeq.drumlet', receipts: undefined },
  ],
  ['a message to an assistant', { type: 'pubaccount', to: 'ipa_7' }, PUBACCOUNT_MESSAGE, { content: 'x' }],
  [
    'a message to the own phone',
    { to: '1001', resource: 'ios' },
    USER_MESSAGE,
    { to: '1001.zeq.drumlet@im.test/ios' },
  ],
  ['a message to another device', { resource: 'ios' }, USER_MESSAGE, { to: 'x.zeq.drumlet@im.test' }],
] as const)('%s says what the server needs', async (_, options, { SEND }, expected) => {
  // The options of a row come last and replace the default receiver or add to it.
  client.chat.sendMessage({ to: 'x', content: 'x', ...(options as object) })
  const [[opcode, packet] = []] = await sent()
  expect(opcode).toBe(SEND)
  // Split in two because toMatchObject takes a field set to undefined as satisfied only in its own
  // way: the fields with a value are compared here, and the others must be absent altogether,
  // which the loop below checks.
  expect(packet).toMatchObject(Object.fromEntries(Object.entries(expected).filter(([, value]) => value)))
  for (const [name, value] of Object.entries(expected)) if (!value) expect(packet).not.toHaveProperty(name)
})

test('who reads a message before its acceptance has come is heard', async () => {
  client.chat.sendTextMessage({ id: 'm1', to: '2003', msg: '你好', dateline: 1000 })
  await sent()
  // State 2 is a reading, not the acceptance, which would be state 1. Its time of 8000 belongs to
  // the reader and must not end up in the row.
  const receipt = { id: 'm1', state: 2, sessionVersion: 9, dateline: 8000 }
  const parties = { from: '2003.zeq.drumlet@im.test', to: '1001.zeq.drumlet@im.test' }
  client.server.link.deliver(OPCODE.RECEIPTS.SEND, { ...receipt, ...parties })
  // Heard exactly once, with bare ids and the type of the chat, although the server sent full
  // addresses.
  expect(hooks.onReceipts.mock.calls).toEqual([[{ ...receipt, from: '2003', to: '1001', type: 'chat' }]])
  // it keeps its own time and writer
  expect(client.rows).toMatchObject([{ dateline: 1000, from: '1001', sessionVersion: 9 }])
})

test('who reads a message that was sent again leaves it where it has arrived', async () => {
  // A real database takes the place of the recorded rows, since the point is what
  // insertOrUpdateMsg does to a row that is already there.
  const { DBManager, rows, close } = openDatabase()
  onTestFinished(close)
  const { insertMessage, insertOrUpdateMsg } = DBManager.message
  client = createTestClient(hooks, { given: { insertMessage, insertOrUpdateMsg } })
  client.login()
  client.chat.sendTextMessage({ id: 'm1', to: '2003', msg: '你好', dateline: 1000 })
  await sent()
  const senderId = '1001.zeq.drumlet@im.test/pc-v2.8'
  const arrived = { id: 'm1', type: 'chat', contentType: 2, oppositeId: '2003', senderId } as const
  // Stands for the message having come in by another way with the service's time, 7000, before the
  // sender got any reply.
  await insertMessage({ ...arrived, content: '你好', dateline: 7000, sessionVersion: 9 })
  const parties = { from: '2003.zeq.drumlet@im.test', to: '1001.zeq.drumlet@im.test' }
  client.server.link.deliver(OPCODE.RECEIPTS.SEND, {
    id: 'm1',
    state: 2,
    sessionVersion: 9,
    dateline: 8000,
    ...parties,
  })
  // Storing is not awaited by the sender, so a read through the same manager comes before the
  // table is looked at.
  await DBManager.message.getMessageByIds({ ids: ['m1'] })
  // The row keeps 7000: neither the 1000 of the draft nor the 8000 of the reading replaces it.
  expect(rows('SELECT dateline, sessionVersion FROM newMessage')).toEqual([
    { dateline: 7000, sessionVersion: 9 },
  ])
})

test('a refused message is reported once', async () => {
  const error = vi.fn()
  client.chat.sendMessage({ id: 'm1', to: '2003', content: 'x', error })
  await sent()
  client.server.link.deliver(OPCODE.RECEIPTS.SEND, { id: 'm1', code: 40302 })
  client.clock.advance(2200)
  // The refusal is delivered a second time after a pause, and must neither call error nor store
  // again.
  client.server.link.deliver(OPCODE.RECEIPTS.SEND, { id: 'm1', code: 40302 })
  expect(error.mock.calls).toEqual([[]])
  expect(hooks.onReceipts).not.toHaveBeenCalled()
  // The refused message is stored nonetheless, once.
  expect(client.rows).toHaveLength(1)
})

test('a message to nobody is not sent', async () => {
  const error = vi.fn()
  for (const to of ['', '@x']) client.chat.sendMessage({ to, content: 'x', error })
  expect(await sent()).toEqual([])
  expect(error.mock.calls).toEqual([[], []])
})

test('an extension goes as text, and is left out when it cannot', async () => {
  const circle: Content = {}
  // A record that contains itself makes JSON.stringify throw.
  circle.self = circle
  const extensions: [unknown, unknown][] = [
    [{ a: 1 }, '{"a":1}'],
    ['{"b":2}', '{"b":2}'],
    [circle, undefined],
  ]
  // A record becomes text, a text goes unchanged, and the circular one is dropped while its
  // message is still sent.
  for (const [extend, expected] of extensions) {
    client.chat.sendMessage({ to: '2003', content: 'x', extend })
    const [[, packet] = []] = await sent()
    expect(body(packet?.content).extend).toBe(expected)
  }
  expect(client.lines).toContainEqual(expect.objectContaining({ message: 'extend序列化失败' }))
})

test('a long text lies in a file, and the message has its beginning', async () => {
  // The length of the JSON around an empty text, 37 characters, so that the contents below make
  // bodies of exactly 3999 and 4000. The first is sent whole and the second is uploaded, which
  // pins the limit between them.
  const frame = JSON.stringify({ content: '', supply }).length
  upload.mockResolvedValueOnce({ data: { attachId: 'f1' } })
  const success = vi.fn()
  client.chat.sendMessage({ id: 'm0', to: '2003', content: 'x'.repeat(3999 - frame) })
  client.chat.sendMessage({ id: 'm1', to: '2003', content: 'y'.repeat(4000 - frame), success })
  const [[, whole] = [], [, packet] = []] = await sent()
  expect(whole).toMatchObject({ id: 'm0', content: expect.stringMatching(/x{100}/) })
  const completeContent = { enable: true, url: 'f1' }
  // The packet carries the first 50 characters with dots, and the extension tells where the rest
  // lies.
  expect(body(packet?.content)).toEqual({
    content: `${'y'.repeat(50)}...`,
    supply,
    extend: JSON.stringify({ completeContent }),
  })
  const [[address, form, settings] = []] = upload.mock.calls
  expect(address).toBe('https://im.test/sysadmin/rest/resource/drumlet/zeq/upload')
  const file = (form as FormData).get('file') as File
  // The uploaded file holds the whole body as JSON, not the bare text, so it can take the place of
  // the shortened one.
  expect(body(await file.text())).toEqual({ content: 'y'.repeat(4000 - frame), supply })
  expect(file.name).toMatch(/^large_message_\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z\.txt$/)
  expect(settings).toMatchObject({ timeout: 0, params: { token: 'im-token', receiver: '2003', size: 4000 } })
  // The sender's own screen gets the full text, though the packet was cut.
  expect(success.mock.calls[0]![0].data.content).toHaveLength(4000 - frame)

  client.server.link.deliver(OPCODE.RECEIPTS.SEND, { id: 'm1', state: 1 })
  expect(client.rows).toMatchObject([{ isLargeText: 1, largeTextUrl: 'f1' }])
})

test('a long text that cannot be uploaded goes whole, after three attempts', async () => {
  upload.mockRejectedValue(new Error('no network'))
  const content = '很'.repeat(5000)
  client.chat.sendMessage({ to: '2003', content })
  // The first two failures are each followed by a wait of a second, during which nothing goes out.
  // After the third the text is sent uncut.
  for (let attempt = 1; attempt < 3; attempt++) {
    expect(await sent()).toEqual([])
    client.clock.advance(1000)
  }
  const [[, packet] = []] = await sent()
  expect(body(packet?.content)).toEqual({ content, supply })
  expect(upload).toHaveBeenCalledTimes(3)
})

test('an assistant gets what it needs beside a long text', async () => {
  upload.mockResolvedValueOnce({ data: { data: { url: 'f1' } } })
  const robotBusiness = { isAt: true, tenantId: '', other: 'x', userName: '小王' }
  // For an assistant the content goes as it is, without a body built around it, so the test passes
  // JSON text that already contains robotBusiness.
  const content = JSON.stringify({ content: '很'.repeat(5000), robotBusiness })
  client.chat.sendMessage({ to: 'ipa_7', type: 'pubaccount', content })
  const [[, packet] = []] = await sent()
  expect(body(packet?.content)).toMatchObject({ robotBusiness: { isAt: true, userName: '小王' } })
  // Only certain fields of robotBusiness stay beside the shortened text; an unknown one is left
  // out.
  expect(body(packet?.content).robotBusiness).not.toHaveProperty('other')
})

test('several messages become one, without those that are not whole', async () => {
  const common = { contentType: 2, dateline: 1, content: 'x' }
  // The first is not whole: a group message needs both room and roster in from, and here it is a
  // plain id. The other three remain, in their order.
  const messages = [
    { ...common, id: 'broken', type: 'groupchat' as const, from: '2003' },
    { ...common, id: 'a', type: 'chat' as const, from: '1001', resource: 'ios' },
    { ...common, id: 'b', type: 'groupchat' as const, from: { room: 'g1', roster: '2003' } },
    {
      ...common,
      id: 'c',
      type: 'pubaccount' as const,
      from: { room: 'p1', roster: '' + 2003 },
      contentType: 4,
      content: { name: 'f' },
    },
  ]
  const error = vi.fn()
  const forward = (changes: object) =>
    client.chat.sendMergeFowardMessage({
      to: '2003',
      title: '聊天记录',
      content: '1\n2\n3\n4',
      messages,
      error,
      ...changes,
    })
  forward({})
  const [[, packet] = []] = await sent()
  expect(packet?.contentType).toBe(15)
  // containfileNum is 1 because only c has content type 4. Its content, a record, is turned into
  // text, while the plain texts stay as they were.
  expect(body(packet?.content)).toEqual({
    title: '聊天记录',
    content: '\n2\n3\n4',
    safeMode: 0,
    containfileNum: 1,
    messages: [
      { ...common, id: 'a', from: '1001.zeq.drumlet@im.test/ios' },
      { ...common, id: 'b', from: 'g1.zeq.drumlet@conference.im.test/2003.zeq.drumlet' },
      { ...common, id: 'c', from: '1001@im.test', contentType: 4, content: '{"name":"f"}' },
    ],
    supply,
  })
  // Without a title, without messages, or with only the broken one nothing is left to forward, and
  // each attempt calls error once.
  for (const changes of [{ title: '' }, { messages: undefined }, { messages: messages.slice(0, 1) }])
    forward(changes)
  expect(error.mock.calls).toEqual([[], [], []])
})

test('a sticker is an image without a version', async () => {
  const success = vi.fn()
  // The receiver is given as a function, not as a value.
  const chatInfo = () => ({ to: 'g1', type: 'groupchat' as const })
  client.chat.sendExpression({
    chatInfo,
    contentData: { path: 'f1', name: 's.gif', stickerId: 's1' },
    success,
  })
  const [[, packet] = []] = await sent()
  expect(packet?.contentType).toBe(8)
  // The whole body is compared, so supply must be absent. The path given as f1 comes out as
  // attachId.
  expect(body(packet?.content)).toEqual({
    content: expect.objectContaining({ attachId: 'f1', stickerId: 's1', isSticker: true, original: 1 }),
  })
  // The callback gets the message alone, without the row that sendTextMessage adds. In a group,
  // from names the room and the writer in it.
  expect(success.mock.calls).toEqual([[expect.objectContaining({ from: { room: 'g1', roster: '1001' } })]])
})

test('what was read and answered is told', async () => {
  const read = {
    id: 'm1',
    to: 'g1.zeq.drumlet@conference.im.test',
    type: 'groupchat',
    sessionVersion: 7,
  } as const
  client.chat.sendReadedReceiptsPacket(read)
  // No time was given, so one is filled in; the test only asks that it is a number.
  expect(await sent()).toEqual([[OPCODE.RECEIPTS.SEND, { ...receipt(2), dateline: expect.any(Number) }]])
  client.chat.sendMyChatBotReadedReceiptsPacket({ ...read, to: '2003', type: 'chat' })
  // A chatbot's message is reported with state 6 instead of 2, and the bare id is completed to an
  // address.
  expect(await sent()).toMatchObject([[OPCODE.RECEIPTS.SEND, { to: '2003.zeq.drumlet@im.test', state: 6 }]])
  // Without an id nothing is sent: the packets taken next hold only the answer to the mention.
  client.chat.sendReadedReceiptsPacket({ ...read, id: '' })
  client.chat.sendAtReplyPacket({ to: 'g1', from: '1001', id: 'm1', atType: 2, nickname: '小王' })
  expect(await sent()).toEqual([
    [
      OPCODE.MUCONLINEDELIVERPACKET.SEND,
      {
        category: 'atReply',
        to: read.to,
        from: '1001.zeq.drumlet@im.test',
        attributes: { reply: 'on', packetId: 'm1', atType: 2, nickname: '小王' },
      },
    ],
  ])
})

/**
 * Usable in the test above although it is declared below, because the test's body runs only after
 * the module has been loaded.
 */
const receipt = (state: number) => ({
  id: 'm1',
  to: 'g1.zeq.drumlet@conference.im.test',
  sessionVersion: 7,
  state,
})
