/*
 * Checks how several messages become one chat record, and how that record is sent. Each test
 * starts with a fresh world and fills the cache through `inGroup`. The first group reads the
 * result of `mergeMessages` directly; the second calls `sendMergeFowardMessage` and uses `sent` to
 * unpack what reached the test server. The names put into the roster beforehand are what the
 * expected titles and lines are made of.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { KWIMCache } from '../..'
import { createTestCache } from '../../testing/testCache'
import type { MessageUpdate } from '../../types'

let world: ReturnType<typeof createTestCache>
let messages: ReturnType<typeof KWIMCache.getMessageManager>

beforeEach(() => {
  world = createTestCache()
  messages = KWIMCache.getMessageManager()
  // The world is new for each test, so the chat's own operation has to be put among its answers
  // each time.
  const { sendMergeFowardMessage } = world.chat.managers.message
  Object.assign(world.answers.chat, { sendMergeFowardMessage })
  const people = { 1001: '我', 1002: '李四', 1003: '王五' }
  for (const [id, name] of Object.entries(people)) KWIMCache.getRosterManager().updateCache({ id, name })
})

/**
 * One number sets id, time and version together: 2 gives `m2`, 2000 and 2. `given` is spread last
 * and can override any of them, as the tests for order and for single chats do.
 */
const inGroup = (n: number, data: MessageUpdate['data'], given: MessageUpdate = {}) =>
  messages.updateCache({
    id: `m${n}`,
    type: 'groupchat',
    from: { room: 'g1', roster: '1002' },
    to: '1001',
    dateline: n * 1000,
    sessionVersion: n,
    data,
    ...given,
  })!

const text = (content: unknown, extend?: object) => ({ content, contentType: 2, extend })
const file = {
  contentType: 4,
  content: { fid: 'f1', name: 'a.txt', path: 'old', location: '/a', fileEdit: true },
}
const copy = { fid: 'f2', filename: 'b.txt', fileext: 'txt', filesize: 2, filepath: 'new' }

interface Wire {
  contentType: number
  content: string
}

/**
 * Lets a second of the world's time pass, because the tests do not await the sending itself, and
 * then takes what has left.
 */
async function sent() {
  await world.pass(1000)
  return world.server.link.takeSent().map(({ content }) => {
    const { contentType, content: body } = content as Wire
    const { messages: inner = [], ...fields } = JSON.parse(body) as { messages?: (Wire & { from: string })[] }
    // The content of each part is JSON text inside the JSON of the record. Its fields are spread
    // last, so that the parsed `content` replaces the text it came from.
    const parts = inner.map(part => ({ ...part, ...(JSON.parse(part.content) as { content: unknown }) }))
    return { contentType, fields, parts }
  })
}

describe('a chat record', () => {
  test('has a line for each message, in the order of time', () => {
    inGroup(3, { contentType: 8, content: { path: 'p' } })
    inGroup(1, text('第一行\n第二行'))
    // With its time overridden, `m2` ties with `m1` at 1000. The ids below name `m2` first, yet
    // `m1` is expected first, so the order of choice does not settle a tie. The unknown id `none`
    // is passed over.
    inGroup(2, file, { from: { room: 'g1', roster: '1003' }, dateline: 1000 })
    const record = messages.mergeMessages({ ids: ['m3', 'm2', 'none', 'm1'] })
    expect(record).toMatchObject({
      title: '群聊的聊天记录',
      content: '李四:第一行 第二行\n王五:[文件] a.txt\n李四:[图片]\n',
      messages: [{ id: 'm1' }, { id: 'm2', from: { room: 'g1', roster: '1003' } }, { id: 'm3' }],
    })
  })

  // A title that the caller gives replaces the one made from the two names.
  test('is called after the two who talked', () => {
    inGroup(1, text('x'), { type: 'chat', from: '1002' })
    expect(messages.mergeMessages({ ids: ['m1'] }).title).toBe('我和李四的聊天记录')
    expect(messages.mergeMessages({ ids: ['m1'], title: '会议' }).title).toBe('会议')
  })

  // Each row pairs the data of one message with its line in the record. The writer's name and the
  // line break are added in the check, so the last row, with an empty line, still expects the name
  // and colon.
  test.each<[MessageUpdate['data'], string]>([
    [text('x', { displayText: '看这里' }), '看这里'],
    [text('x', { from_type: '1002', content: '周会' }), '[会议] 周会'],
    [text('x', { extend_type: 'cardMessage', title: '王五' }), '[名片] 王五'],
    [text('x', { extend_type: 'honourMessage' }), '[荣耀红包] 0'],
    [text('x', { extend_type: 'honourShareMessage', from_name: '荣耀', title: '谢谢' }), '[荣耀] 谢谢'],
    [text({ a: 1 }, { extend_type: 'other', title: '标题' }), '标题'],
    [{ contentType: 8, content: { isSticker: true } }, '[动画表情]'],
    [{ contentType: 17, content: { name: 'a.txt' } }, '[分享文件]a.txt'],
    [
      { contentType: 18, content: '', extend: { extend_type: 'universalMessage', customData: {} } },
      '发来一条消息',
    ],
    [{ contentType: 18, content: 'x', extend: { responses: [{ data: { text: '答案' } }] } }, '答案'],
    [{ contentType: 4096, content: 'x' }, ''],
  ])('shows %o as %s', (data, line) => {
    inGroup(1, data)
    expect(messages.mergeMessages({ ids: ['m1'] }).content).toBe(`李四:${line}\n`)
  })
})

describe('sending several messages as one', () => {
  // `f1` is the `fid` of the file above, which is how its copy is found. The `fileEdit` here is
  // expected to win over the `true` in the file's content.
  const option = { data: { fromFidData: { f1: copy } }, fileEdit: false }

  test('makes them messages of the other conversation, with the copies of their files', async () => {
    inGroup(1, text('好'))
    inGroup(2, file)
    const success = vi.fn()
    messages.sendMergeFowardMessage({ to: 'g2', type: 'groupchat', ids: ['m1', 'm2'], success }, option)
    const [record] = await sent()
    // The text names the copy, `b.txt`, and not the original `a.txt`. Unlike the result of
    // `mergeMessages`, it has no line break at its end. Of the two messages one is a file, hence
    // the count of 1.
    expect(record).toMatchObject({
      contentType: 15,
      fields: { title: '群聊的聊天记录', content: '李四:好\n李四:[文件] b.txt', containfileNum: 1 },
      parts: [{ content: '好', from: 'g2.zeq.drumlet@conference.im.test/1002.zeq.drumlet' }, {}],
    })
    // Nothing of the original file's place may travel along: `path` is that of the copy, and the
    // location `/a` is emptied.
    expect(record!.parts.map(({ content }) => content)[1]).toMatchObject({
      fid: 'f2',
      name: 'b.txt',
      path: 'new',
      attachId: 'new',
      location: '',
      fileEdit: false,
      mergedFileSysVersion: 1,
    })
    // `success` is expected once, with a single argument: the pair of message and conversation. It
    // comes while the message is still on its way, as its state shows.
    const [message] = messages.getMessageList('g2')
    expect([success.mock.calls, message?.messages?.length]).toEqual([[[[message, 'g2']]], 2])
    expect(message).toMatchObject({ sendState: 'sendStart', temped: true })
  })

  test('sends the messages of a record on, each as a new one', async () => {
    const inner = {
      id: 'i1',
      type: 'groupchat',
      from: { room: 'g1', roster: '1003' },
      dateline: 1,
      data: text('内'),
    }
    inGroup(1, { content: '', contentType: 15 }, { messages: [inner] })
    // `m9` is not cached. The messages come from the record `m1` that the option names, so its
    // inner message is sent all the same.
    messages.sendMergeFowardMessage({ to: '1003', type: 'chat', ids: ['m9'] }, { id: 'm1' })
    const [record] = await sent()
    expect(record?.parts).toMatchObject([{ content: '内', from: '1003.zeq.drumlet@im.test' }])
  })

  test('fails when there is nothing to send', async () => {
    const error = vi.fn()
    messages.sendMergeFowardMessage({ to: '1002', type: 'chat', ids: ['none'], error })
    messages.sendMergeFowardMessage({ to: '', type: 'chat', ids: ['none'], error })
    // From here on there is a message to send, so the third call cannot fail for want of one, as
    // the first does.
    inGroup(1, text('x'))
    messages.sendMergeFowardMessage({ to: 'ipa_1', type: 'pubaccount', ids: ['m1'], error }, option)
    expect([await sent(), error.mock.calls.length]).toEqual([[], 3])
  })

  test('leaves out what was taken back since it was chosen', async () => {
    inGroup(1, text('别外传'))
    inGroup(2, text('好'))
    // Turns the cached `m1` into a notice although its id is still among those chosen below. Just
    // `m2` may be left, in the text as well as in the parts.
    messages.updateRevokeMessage('m1', '1002')
    messages.sendMergeFowardMessage({ to: '1003', type: 'chat', ids: ['m1', 'm2'] })
    expect((await sent())[0]).toMatchObject({ fields: { content: '李四:好' }, parts: [{ content: '好' }] })
  })
})
