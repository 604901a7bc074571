/*
 * Runs the sending side of the message manager against a test world with a clock moved by hand and
 * a connection whose packets can be read. A test usually puts messages into the cache, sends or
 * forwards, lets time pass, and then compares what left with what the cache shows. Receipts and
 * HTTP answers are fed in by the tests themselves, so their order and their times can be chosen.
 * The user throughout is 1001, and most partners are other small numbers such as 1002.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { KWIMCache } from '../..'
import { onReceipts } from '../../intake/receipts'
import { createTestCache } from '../../testing/testCache'
import type { MessageUpdate } from '../../types'

/**
 * Both are replaced before each test, and again by restart further down. Helpers must read them
 * when they are called and not hold on to an earlier value.
 */
let world: ReturnType<typeof createTestCache>
let messages: ReturnType<typeof KWIMCache.getMessageManager>

/** Messages go through the real client onto a connection that leads nowhere. */
beforeEach(() => {
  world = createTestCache()
  messages = KWIMCache.getMessageManager()
  // Taken from the real managers and put in place of the prepared answers, so that these three
  // calls build true packets. Other client calls, such as reSendMessage, are still answered by
  // what a test sets.
  const { sendMessage, sendTextMessage, sendExpression } = world.chat.managers.message
  Object.assign(world.answers.chat, { sendMessage, sendTextMessage, sendExpression })
})

/**
 * The content is JSON text, and an extension inside it is text once more. The helper below opens
 * only the outer layer, which is why some tests parse body.extend themselves.
 */
interface Wire {
  id: string
  to: string
  contentType: number
  dateline: number
  content: string
  spaceId?: string
}

/** What has left meanwhile, with the bodies as they travel. */
async function sent() {
  // Nothing leaves until the clock moves. Tests that calculate with times have to count this
  // second.
  await world.pass(1000)
  return world.server.link.takeSent().map(({ content }) => {
    const { content: body, ...packet } = content as Wire
    return { ...packet, body: JSON.parse(body) as Record<string, unknown> }
  })
}

/**
 * A message from 1002 to the user, with time 5000 and version 3. Whatever is given comes last and
 * replaces these values, so a group message needs only its own type and origin.
 */
const received = (given: MessageUpdate) =>
  messages.updateCache({
    id: 'm1',
    type: 'chat',
    from: '1002',
    to: '1001',
    dateline: 5000,
    sessionVersion: 3,
    ...given,
  })!

describe('a text', () => {
  test('shows at once and mentions everybody once, but for its writer', async () => {
    const success = vi.fn()
    // Four mentions shrink to one: 1001 is the writer and drops out, and the second 1003 is a
    // duplicate.
    const atuser = ['1001', '1003', '1001', '1003']
    messages.sendTextMessage({ to: 'g1', type: 'groupchat', content: '你好', atuser, spaceId: '7', success })
    const [text] = await sent()
    expect(text).toMatchObject({ spaceId: '7', contentType: 2, body: { content: '你好', atuser: ['1003'] } })
    const message = messages.get(text!.id)!
    expect(success.mock.calls).toEqual([[message]])
    expect(messages.getMessageList('g1')).toEqual([message])
    // The message is in the list before any receipt has come, marked as temporary and as on its
    // way.
    expect(message).toMatchObject({ sendState: 'sendStart', temped: true, data: { content: '你好' } })
  })

  test('stays below what was written before it, also when the service has that late', async () => {
    for (const content of ['一', '二', '三']) messages.sendTextMessage({ to: '1002', content })
    const [first, second] = await sent()
    // Reads the list anew on each call, because the order is checked after each receipt.
    const shown = () => messages.getMessageList('1002').map(({ data }) => data.content)
    for (const [place, { id, dateline }] of [first!, second!].entries()) {
      const receipt = { id, from: '1002', to: '1001', type: 'chat', state: 1 } as const
      // The service dates the first text five seconds after its own time, which is later than the
      // local time of the two others. Sorting by the bare times would put it last, so the later
      // ones have to move along. The second receipt repeats this with one millisecond more.
      onReceipts({ ...receipt, sessionVersion: 4 + place, dateline: dateline + 5000 + place })
      expect(shown()).toEqual(['一', '二', '三'])
    }
  })

  test('stays in the order of writing on a slow line, also while the service tells its time', async () => {
    const start = world.clock.now()
    const write = async (content: string) => {
      messages.sendTextMessage({ to: '1002', content })
      // The pause gives the texts different times: they are written 0, 600 and 1200 milliseconds
      // after the start.
      await world.pass(600)
    }
    for (const content of ['一', '二', '三']) await write(content)
    const [first] = await sent()
    const receipt = { id: first!.id, from: '1002', to: '1001', type: 'chat', state: 1 } as const
    // The service puts the first text at 700, between the second at 600 and the third at 1200. The
    // second must then step behind the first without passing the third, and a fourth still goes to
    // the end.
    onReceipts({ ...receipt, sessionVersion: 4, dateline: start + 700 })
    await write('四')
    expect(messages.getMessageList('1002').map(({ data }) => data.content)).toEqual(['一', '二', '三', '四'])
  })

  test('stands below what it answers while the clock of the computer is late', async () => {
    // The question is dated a minute ahead of the local clock. Answers dated by that clock alone
    // would stand above the question they belong to.
    received({ dateline: world.clock.now() + 60_000, data: { content: '几点开会？', contentType: 2 } })
    for (const content of ['三点', '还是四点吧']) messages.sendTextMessage({ to: '1002', content })
    await sent()
    const texts = () => messages.getMessageList('1002').map(({ data }) => data.content)
    expect(texts()).toEqual(['几点开会？', '三点', '还是四点吧'])
  })

  test('that does not leave stands above what comes later, though the clock of the computer is fast', async () => {
    // The service is five minutes behind the computer, and noteServiceTime makes that difference
    // known before anything is written.
    const serviceNow = () => world.clock.now() - 300_000
    messages.noteServiceTime(serviceNow())
    messages.sendTextMessage({ to: '1002', content: '没发出' })
    // Eleven seconds are enough for the text to count as failed. The reply then has a service time
    // that lies 289 seconds before the local time of writing, so the failed text stands above it
    // only if its own time was corrected.
    await world.pass(11_000)
    received({ dateline: serviceNow(), data: { content: '在吗？', contentType: 2 } })
    const shown = messages.getMessageList('1002').map(({ data, sendState }) => [data.content, sendState])
    expect(shown).toEqual([
      ['没发出', 'sendError'],
      ['在吗？', 'none'],
    ])
  })

  test('quotes the message that it answers', async () => {
    received({ data: { content: '几点开会？', contentType: 2 } })
    messages.sendTextMessage({ to: '1002', content: '三点', replyId: 'm1' })
    const [answer] = await sent()
    const { reply_message } = JSON.parse(answer!.body.extend as string) as { reply_message: object }
    // The date is that of the quoted message, not of the answer, and replySelf is false because
    // 1002 wrote it. The quoted content is JSON text of its own; the absent atuser does not appear
    // in it.
    const quoted = { id: 'm1', from: '1002', replySelf: false, date: 5000, sessionVersion: 3, contentType: 2 }
    expect(reply_message).toEqual({ ...quoted, content: '{"content":"几点开会？"}' })
    expect(messages.get(answer!.id)?.reply).toMatchObject({ id: 'm1', content: { content: '几点开会？' } })
  })

  // Two ways to end up without a quote: the id leads to no message, or the caller brings an
  // extension, which then travels just as it was given.
  test.each([
    ['a message that nobody knows', { replyId: 'none' }, undefined],
    [
      'a message, with a record of its own',
      { replyId: 'm1', extend: '{"extend_type":"x"}' },
      { extend_type: 'x' },
    ],
  ])('quotes nothing when it answers %s', async (_, quote, extend) => {
    received({ data: { content: 'x', contentType: 2 } })
    messages.sendTextMessage({ to: '1002', content: '好', ...quote })
    const [answer] = await sent()
    // Without an extension the left side is undefined and is compared as such, so nothing is
    // parsed.
    expect(answer!.body.extend && JSON.parse(answer!.body.extend as string)).toEqual(extend)
  })

  test('quotes a card with its record', () => {
    const extend = { extend_type: 'universalMessage', customData: { digestText: '日报' } }
    const card = received({ data: { content: '', contentType: 18, extend } })
    // The card is passed directly, without a replyId, and the extension comes as text whose fields
    // end up beside the quote.
    const quote = messages.getReplyExtend({ replyMessage: card, extend: '{"own":1}' })
    expect(quote).toMatchObject({ own: 1, reply_message: { contentType: 18 } })
    const { content } = quote!.reply_message as { content: string }
    // The text of a card is empty, so its extension is carried along, again as text inside the
    // quoted content.
    expect(JSON.parse(content)).toEqual({ extend: JSON.stringify(extend), content: '' })
  })
})

describe('a message', () => {
  // Either callback resolves the promise with a word, so an outcome can be compared like a value.
  // If neither were called, the test would hang until its time limit.
  const send = (to: string, type?: 'chat' | 'groupchat') =>
    new Promise(done =>
      messages.sendMessage({
        to,
        type,
        content: 'x',
        success: () => done('sent'),
        error: () => done('refused'),
      }),
    )

  test.each<[string, string, (page: { hasCommonTenant: boolean }) => void]>([
    ['a group where the user may not speak', 'refused', () => {}],
    ['a stranger', 'refused', page => (page.hasCommonTenant = false)],
    ['a colleague', 'sent', page => (page.hasCommonTenant = true)],
  ])('to %s is %s', async (who, outcome, answer) => {
    const page = { hasCommonTenant: true }
    // The function of the case changes the page's answer before it is asked; the group case leaves
    // it as it is.
    answer(page)
    const checkHasCommonTenant = vi.fn(async () => page.hasCommonTenant)
    KWIMCache.initCallbacks({ checkHasCommonTenant })
    KWIMCache.getRosterManager().updateCache({ id: '1005' })
    KWIMCache.getGroupManager().updateCache({ id: 'g1', banned: true })
    // The wording of the case picks the target, so a renamed case must keep or avoid the word
    // "group" accordingly.
    const isGroup = who.includes('group')
    const result = isGroup ? send('g1', 'groupchat') : send('1005')
    await world.pass()
    // The group is refused without asking the page, while a person about whom nothing is known
    // costs exactly one question.
    expect([await result, checkHasCommonTenant.mock.calls.length]).toEqual([outcome, isGroup ? 0 : 1])
    // A refused message leaves no packet and no entry in the cache.
    expect([(await sent()).length, messages.length]).toEqual(outcome === 'sent' ? [1, 1] : [0, 0])
  })

  test('leaves in front of the next one, also when the page answers late whether it may', async () => {
    // The first question is answered after 300 milliseconds and the second after 100. If both were
    // asked at once, the second message would be free to leave first. The 500 that pass cover even
    // the sum of 400, should they be asked one after the other.
    const pauses = [300, 100]
    const checkHasCommonTenant = () =>
      new Promise<boolean>(done => world.clock.after(pauses.shift() ?? 0, () => done(true)))
    KWIMCache.initCallbacks({ checkHasCommonTenant })
    KWIMCache.getRosterManager().updateCache({ id: '1005' })
    for (const content of ['一', '二']) void messages.sendMessage({ to: '1005', content })
    await world.pass(500)
    expect((await sent()).map(({ body }) => body.content)).toEqual(['一', '二'])
  })

  test('does not leave in the name of the next user', async () => {
    KWIMCache.initCallbacks({ checkHasCommonTenant: async () => true })
    KWIMCache.getRosterManager().updateCache({ id: '1005' })
    const result = send('1005')
    // The session ends while the question about the tenant is still open. The answer would be yes,
    // so the refusal can only come from the change of session.
    KWIMCache.destory()
    await world.pass()
    expect([await result, await sent()]).toEqual(['refused', []])
  })

  test('asks nobody about friends and those whose tenants are known', async () => {
    // The page would say no to everybody. The two messages that are sent therefore owe it to what
    // the cache knows: a subscription for 1002 and a common tenant for 1003.
    const checkHasCommonTenant = vi.fn(async () => false)
    KWIMCache.initCallbacks({ checkHasCommonTenant })
    KWIMCache.getRosterManager().updateCache({ id: '1002', subscription: 'both' })
    for (const [id, hasCommonTenant] of Object.entries({ 1003: true, 1004: false })) {
      KWIMCache.getRosterManager().updateCache({ id })
      KWIMCache.getRosterManager().updateCommonTenant({ id, hasCommonTenant })
    }
    // Collected without waiting first, since the clock has to move before the promises are
    // awaited.
    const results = Promise.all([send('1002'), send('1003'), send('1004')])
    await world.pass()
    expect([await results, checkHasCommonTenant.mock.calls]).toEqual([['sent', 'sent', 'refused'], []])
  })

  test('leaves in front of a text that is sent after it, for the current space', async () => {
    KWIMCache.initCallbacks({ getCurSpaceId: () => '7' })
    // Not awaited on purpose: the text goes out in the same turn and still must not overtake the
    // picture.
    void messages.sendMessage({
      to: '1002',
      contentType: 8,
      content: { path: 'p', size: 1 },
      location: '/a.png',
    })
    messages.sendTextMessage({ to: '1002', content: '看看' })
    const [picture, note] = await sent()
    expect([picture, note]).toMatchObject([{ contentType: 8, spaceId: '7' }, { body: { content: '看看' } }])
    // An exact comparison, so the local location must not travel. The cached message keeps it,
    // together with an attachId taken from the path.
    expect(picture!.body.content).toEqual({ path: 'p', size: 1 })
    expect(messages.get(picture!.id)?.data.content).toMatchObject({ location: '/a.png', attachId: 'p' })
  })
})

test('of many messages the last ones are no failures while they wait for their turn', async () => {
  // So many at once that they cannot all leave immediately. The wait for a turn must not count
  // towards the time after which a message is held to have failed.
  for (let count = 0; count < 80; count++) messages.sendTextMessage({ to: '1002', content: '转发' })
  const states = new Set<string>()
  // The version rises only with each receipt, so the loop runs until all 80 messages have left and
  // been confirmed.
  for (let version = 0; version < 80;) {
    await world.pass(200)
    for (const { content } of world.server.link.takeSent()) {
      const { id } = content as Wire
      // The connection and the cache are told separately: this call goes to the client's
      // connection, the next one to the message cache.
      KWIMCache.chat.getConnection().onReceipts({ id })
      const sides = { from: '1002', to: '1001', type: 'chat' } as const
      onReceipts({ ...sides, id, state: 1, sessionVersion: ++version, dateline: world.clock.now() })
    }
    for (const { sendState } of messages.getMessageList('1002')) states.add(sendState)
  }
  // Every state seen at any step was collected, so a failure that was later corrected would still
  // show up here.
  expect([...states].toSorted()).toEqual(['sendStart', 'unreaded'])
})

test('a sticker is an image', async () => {
  // Given as a function, and its messageId becomes the id of the message that is sent.
  const chatInfo = () => ({ to: '1002', type: 'chat', messageId: 's1' }) as const
  messages.sendExpressionMessage({ contentData: { stickerName: '赞', path: 'p' }, chatInfo })
  expect(await sent()).toMatchObject([{ id: 's1', contentType: 8, body: { content: { isSticker: true } } }])
  expect(messages.get('s1')?.sendState).toBe('sendStart')
})

describe('forwarding', () => {
  const group = { type: 'groupchat', from: { room: 'g1', roster: '1002' } }
  const titleZone = { type: 2, text: '回复' }
  const card = { extend_type: 'universalMessage', customData: { titleZone, contentZone: [] } }
  // What should be left of either card: the title zone is gone, and the empty content zone
  // remains.
  const cardWithoutTitle = { extend_type: 'universalMessage', customData: { contentZone: [] } }

  // Each case gives the original, the expected content type and the expected body. The spoken
  // message shows why the type is listed: it comes in as 64 and leaves as a text, 2.
  test.each<[string, MessageUpdate['data'], number, object]>([
    [
      'neither mentions nor quotes, and is seen by everybody',
      {
        content: '好',
        contentType: 2,
        atuser: ['1003'],
        visibles: ['1001'],
        extend: '{"reply_message":{"id":"m0"},"a":1}',
      },
      2,
      { content: '好', extend: { a: 1 } },
    ],
    [
      'leads everybody to their own page',
      { content: '好', contentType: 2, extend: { url: 'https://a.test/${memberid}' } },
      2,
      { content: '好', extend: { url: 'https://a.test/${memberid}' } },
    ],
    [
      'says what was spoken',
      { content: { path: 'p', text: '稍后到' }, contentType: 64 },
      2,
      { content: '稍后到' },
    ],
    [
      'leaves out whom a card answered',
      { content: '', contentType: 18, extend: card },
      18,
      { content: '', extend: cardWithoutTitle },
    ],
    [
      "leaves out an agent's title",
      {
        content: '',
        contentType: 18,
        digiAgent: 1,
        extend: { ...card, customData: { ...card.customData, titleZone: { type: 3 } } },
      },
      18,
      { content: '', extend: cardWithoutTitle },
    ],
  ])('%s', async (_, data, contentType, { extend, ...body }: { extend?: object }) => {
    received({ ...group, data })
    messages.forwardMessage({ id: 'm1', newId: 'f1', to: '1004' })
    const [forward] = await sent()
    // The forward takes the new id but keeps the time of the original, 5000.
    expect(forward).toMatchObject({ id: 'f1', contentType, dateline: 5000 })
    // Stands for any value except null and undefined, since the supply is not the subject here.
    const supply: unknown = expect.anything()
    // The extension is compared as text, so even the order of its keys has to match.
    expect(forward!.body).toEqual({ ...body, supply, ...(extend && { extend: JSON.stringify(extend) }) })
  })

  test('a file sends the copy that was made of it', async () => {
    const content = {
      id: 'm1',
      fid: 'f1',
      name: 'a.txt',
      size: 1,
      path: 'old',
      fileDigest: 'x',
      location: '/a',
    }
    received({ data: { contentType: 4, content } })
    // Every field differs from the original, so a value that was not replaced would be noticed.
    const copy = { newFid: 'f2', newPath: 'new', newSize: 2, name: 'b.txt', fileext: 'txt', fileEdit: true }
    messages.forwardMessage({ id: 'm1', to: '1004' }, copy)
    // This copy has only a new fid. Name and size therefore come from the request: c.txt and 3.
    messages.forwardFileMessage({ fid: 'f1', name: 'c.txt', size: 3, to: '1004' }, { newFid: 'f3' })
    messages.sendShareFileMessage({ fid: 'f4', to: '1004', name: 'd.txt', fileShareCode: 's' })
    const [forward, file, shared] = await sent()
    const { fid, path, attachId, size, name, type, fileEdit } = forward!.body.content as Record<
      string,
      unknown
    >
    expect({ fid, path, attachId, size, name, type, fileEdit }).toEqual({
      fid: 'f2',
      path: 'new',
      attachId: 'new',
      size: 2,
      name: 'b.txt',
      type: 'txt',
      fileEdit: true,
    })
    // The digest belonged to the original and must not go out with the copy.
    expect(Object.keys(forward!.body.content as object)).not.toContain('fileDigest')
    expect([file, shared]).toMatchObject([
      { contentType: 4, body: { content: { fid: 'f3', name: 'c.txt', size: 3, fileSysVersion: 1 } } },
      { contentType: 17, body: { content: { fid: 'f4', fileShareCode: 's' } } },
    ])
  })

  test('tells when it cannot be', async () => {
    const error = vi.fn()
    received({ data: { content: 'x', contentType: 2 } })
    KWIMCache.getGroupManager().updateCache({ id: 'g1', banned: true })
    // Six calls, each with one reason to fail: no target, an unknown message, no file, a group
    // where the user may not speak, an empty fid and, at the end, a message that was taken back.
    messages.forwardMessage({ id: 'm1', to: '', error })
    messages.forwardMessage({ id: 'none', to: '1004', error })
    messages.forwardFileMessage({ to: '1004', error })
    messages.forwardFileMessage({ fid: 'f1', to: 'g1', type: 'groupchat', error })
    messages.sendShareFileMessage({ fid: '', to: '1004', error })
    // Comes after the other calls, because it changes the message that the first of them uses.
    messages.updateRevokeMessage('m1', '1002')
    messages.forwardMessage({ id: 'm1', to: '1004', error })
    expect([(await sent()).length, error.mock.calls.length]).toEqual([0, 6])
  })

  test('leaves no trace of a group that has ended since it was chosen', async () => {
    const error = vi.fn()
    received({ data: { content: 'x', contentType: 2 } })
    const groups = KWIMCache.getGroupManager()
    groups.updateCache({ id: 'g9', name: '临时群' })
    // The group was known when it was chosen and is gone when the message should leave. Both ways
    // of forwarding must refuse, and neither may bring the group back into the cache by looking it
    // up, which the last value checks.
    groups.KickedOutByGroup({ from: 'g9' })
    const place = { to: 'g9', type: 'groupchat' as const, error }
    messages.forwardMessage({ id: 'm1', ...place })
    messages.sendMergeFowardMessage({ ids: ['m1'], ...place })
    expect([await sent(), error.mock.calls.length, groups.get('g9')]).toEqual([[], 2, undefined])
  })
})

describe('sending again', () => {
  // An own message that could not be sent. It is given no time, so tests that need one read it
  // from the result and calculate from there.
  const failed = () =>
    messages.updateCache({
      id: 'm1',
      type: 'chat',
      from: '1001',
      to: '1002',
      sendState: 'sendError',
      data: { content: '好', contentType: 2, atuser: ['1002'], extend: { a: 1 } },
    })!

  test.each([
    [{ state: 1, sessionVersion: 9 }, 'unreaded', 9],
    [{ state: 2, sessionVersion: 9 }, 'readed', 9],
    [{ state: 0 }, 'sendError', 0],
  ])('is done once the service says so: %o', (answer, sendState, sessionVersion) => {
    const message = failed()
    const [success, error] = [vi.fn(), vi.fn()]
    // Answers within the call itself, so the outcome can be checked without letting time pass.
    world.answers.chat.reSendMessage = request => request.success?.(answer)
    messages.reSendMessage({ id: 'm1', success, error })
    expect(message).toMatchObject({ sendState, sessionVersion })
    expect([success.mock.calls, error.mock.calls]).toEqual(
      sessionVersion ? [[[answer]], []] : [[], [[answer]]],
    )
    const { content, ...request } = world.askedFor('reSendMessage')[0]!
    expect(request).toMatchObject({ from: '1001', to: '1002', contentType: 2, deviceType: 'pc-v2.8' })
    // The extension went in as an object and travels as text.
    expect(JSON.parse(content)).toMatchObject({ content: '好', atuser: ['1002'], extend: '{"a":1}' })
  })

  test('still quotes what it answers', async () => {
    received({ data: { content: '几点开会？', contentType: 2 } })
    messages.sendTextMessage({ to: '1002', content: '三点', replyId: 'm1' })
    const [answer] = await sent()
    messages.reSendMessage({ id: answer!.id })
    const again = JSON.parse(world.askedFor('reSendMessage')[0]!.content) as Wire
    // The extension is text in both bodies and must be the same to the letter, with the quote
    // included.
    expect(again).toMatchObject(answer!.body)
  })

  test('leaves it where the own search and a start without the service find it', () => {
    const { dateline } = failed()
    messages.reSendMessage({ id: 'm1' })
    // The time of the service is two milliseconds later than the local one. The stored row and the
    // conversation must both carry the later time.
    world.askedFor('reSendMessage')[0]!.success!({ state: 1, sessionVersion: 9, dateline: dateline + 2 })
    const stored = {
      id: 'm1',
      oppositeId: '1002',
      sessionVersion: 9,
      dateline: dateline + 2,
      matchText: '好',
    }
    // The searchable text is stored separately from the body, which is JSON.
    expect(world.callsOf('message.insertMessage')).toMatchObject([stored])
    expect(world.callsOf('digest.insertOrUpdateDigest')).toMatchObject([
      { id: '1002', sessionVersion: 9, lastMsg: { id: 'm1', data: { content: '好' } } },
    ])
  })

  test('leaves messages read whose receipt was quicker than the answer', () => {
    const data = { content: '在', contentType: 2 }
    const earlier = { id: 'm0', type: 'chat', from: '1001', to: '1002', sessionVersion: 8, data } as const
    const before = messages.updateCache(earlier)
    const message = failed()
    messages.reSendMessage({ id: 'm1' })
    // The receipt says read, 2, and overtakes the HTTP answer, which still says unread, 1. The
    // late answer must not turn the message back.
    onReceipts({ id: 'm1', from: '1002', to: '1001', type: 'chat', sessionVersion: 9, dateline: 9, state: 2 })
    world.askedFor('reSendMessage')[0]!.success!({ state: 1, sessionVersion: 9 })
    // The earlier message has version 8, below the 9 that was read, so it counts as read as well.
    expect([before?.sendState, message.sendState]).toEqual(['readed', 'readed'])
  })

  test('puts the message behind what has come meanwhile', () => {
    const { dateline } = failed()
    const data = { content: '在吗', contentType: 2 }
    const theirs = { id: 'm2', type: 'chat', from: '1002', to: '1001', sessionVersion: 8, data } as const
    // The other message is one millisecond later than the failed one and the answer two, so the
    // order turns from m1, m2 into m2, m1.
    messages.updateCache({ ...theirs, dateline: dateline + 1 })
    const answer = { state: 1, sessionVersion: 9, dateline: dateline + 2 }
    world.answers.chat.reSendMessage = request => request.success?.(answer)
    messages.reSendMessage({ id: 'm1' })
    expect(messages.getMessageList('1002').map(({ id }) => id)).toEqual(['m2', 'm1'])
  })

  test('happens once for each click on a message that could not be sent', () => {
    const message = failed()
    messages.operateMessage('m1')
    // The first click has already changed the state, so the second finds no failed message and
    // asks for nothing.
    messages.operateMessage('m1')
    const [request, ...others] = world.askedFor('reSendMessage')
    expect([others, message.sendState]).toEqual([[], 'sendStart'])
    // The failure puts the state back, which makes the message open for another click.
    request!.error?.({ code: 503 })
    messages.operateMessage('m1')
    expect(world.askedFor('reSendMessage')).toHaveLength(2)
  })

  test('works for a card, whose text is empty', () => {
    // Only the content type shows that there is something to send; a check of the text would take
    // the card for empty.
    const data = { content: '', contentType: 18, extend: { extend_type: 'universalMessage' } }
    messages.updateCache({ id: 'c1', type: 'chat', from: '1001', to: '1002', sendState: 'sendError', data })
    messages.operateMessage('c1')
    expect(world.askedFor('reSendMessage')).toMatchObject([{ id: 'c1', contentType: 18 }])
  })
})

describe('a message that did not leave before the client ended', () => {
  /** The client of the next day, with the disk of this one. */
  async function restart(
    stored: (
      ids: readonly string[],
    ) => { id: string; dateline: number; sessionVersion?: number }[] = () => [],
    showList = () => {},
  ) {
    await world.pass()
    // What the old client kept is handed to the new one, while its database knows only the rows
    // that a test supplies.
    world = createTestCache({
      surroundings: { kept: world.cache.kept },
      database: { message: { getMessageByIds: ({ ids }) => Promise.resolve(stored(ids) as never) } },
    })
    messages = KWIMCache.getMessageManager()
    // Conversations and groups have to be in place before the unsent messages are loaded, since
    // these depend on them.
    showList()
    await messages.showUnsent()
  }
  const states = () => messages.getMessageList('1002').map(({ data, sendState }) => [data.content, sendState])

  test('is there again and waits for a click; one that arrived is not', async () => {
    messages.sendTextMessage({ to: '1002', content: '到了' })
    messages.sendTextMessage({ to: '1002', content: '没到' })
    const [arrived, lost] = await sent()
    messages.updateCache({ id: arrived!.id, temped: false, sendState: 'unreaded', sessionVersion: 4 })
    await restart()
    // The empty second value matters as much as the first: nothing is sent again without a click.
    expect([states(), await sent()]).toEqual([[['没到', 'sendError']], []])

    world.answers.chat.reSendMessage = request => request.success?.({ state: 1, sessionVersion: 5 })
    messages.operateMessage(lost!.id)
    expect(states()).toEqual([['没到', 'unreaded']])
    // After the click was accepted, another restart must not bring the message back.
    await restart()
    expect(states()).toEqual([])
  })

  test('brings its conversation up in the list, where newer ones have none', async () => {
    messages.sendTextMessage({ to: '1002', content: '车上写的' })
    const [{ dateline } = { dateline: 0 }] = await sent()
    const digests = () => KWIMCache.getDigestManager()
    await restart(undefined, () => {
      // By these times alone 1003 would stand first, at 5000 before the unsent text against 9000.
      // The unsent text itself is newer than both and lifts 1002 to the top.
      digests().updateCache({ id: '1002', type: 'chat', dateline: dateline - 9000 })
      digests().updateCache({ id: '1003', type: 'chat', dateline: dateline - 5000 })
    })
    expect(digests().getConversation('1002')!.sortTime).toBeGreaterThan(
      digests().getConversation('1003')!.sortTime,
    )
    expect(digests().digestList.map(({ id }) => id)).toEqual(['1002', '1003'])
  })

  test.each([
    [['回来了'], 'again'],
    [[], 'no longer'],
  ])('is there (%j) in a group in which the user is %s after he was out of it', async (texts, now) => {
    void messages.sendMessage({ to: 'g1', type: 'groupchat', contentType: 2, body: { content: '回来了' } })
    await sent()
    await restart(undefined, () => {
      const groups = KWIMCache.getGroupManager()
      // In both cases the group is on the list of those he left; only in the first is it added
      // again afterwards, and that decides.
      groups.leftRooms = ['g1']
      if (now === 'again') groups.updateCache({ id: 'g1' })
    })
    expect(messages.getMessageList('g1').map(({ data }) => data.content)).toEqual(texts)
  })

  test('stands below what was sent before it, whose time the clock of the computer does not reach', async () => {
    for (const content of ['一', '二', '三', '四']) messages.sendTextMessage({ to: '1002', content })
    const [first, second] = await sent()
    const rows = [first!, second!].map(({ id, dateline }, place) => ({
      id,
      dateline: dateline + 300_000 + place,
    }))
    for (const row of rows) messages.updateCache({ ...row, temped: false, sessionVersion: 4 })
    await restart(ids => rows.filter(({ id }) => ids.includes(id)))
    const shown = messages.getMessageList('1002')
    expect(shown.map(({ data }) => data.content)).toEqual(['三', '四'])
    // The order in the list would not show this, because the arrived messages are not in it after
    // the restart. So the time itself is compared with that of the last one that arrived.
    expect(shown[0]!.dateline).toBeGreaterThan(rows[1]!.dateline)
  })

  test('stays in the order of writing, also where somebody else has written meanwhile', async () => {
    for (const content of ['一', '二']) messages.sendTextMessage({ to: '1002', content })
    const [{ id, dateline } = { id: '', dateline: 0 }] = await sent()
    const data = { content: '在', contentType: 2 }
    // A message of somebody else stands between the second and the third text, so the unsent ones
    // are not direct neighbours.
    received({ id: 'm9', dateline: world.clock.now(), data })
    await world.pass(1000)
    messages.sendTextMessage({ to: '1002', content: '三' })
    await sent()
    // The first text moves five minutes ahead, and the second has to follow it without landing
    // behind the third.
    const late = { id, dateline: dateline + 300_000 }
    messages.updateCache({ ...late, temped: false, sessionVersion: 4 })
    await restart(ids => [late].filter(row => ids.includes(row.id)))
    expect(messages.getMessageList('1002').map(({ data: { content } }) => content)).toEqual(['二', '三'])
  })

  test('stays below what has arrived all the same, whenever that is known', async () => {
    for (const content of ['一', '二', '三']) messages.sendTextMessage({ to: '1002', content })
    const [first, second] = await sent()
    // One number sets both time and version: 4 means eight seconds ahead, 5 means ten.
    const arrived = (id: string, n: number) => ({
      id,
      dateline: world.clock.now() + n * 2000,
      sessionVersion: n,
    })
    await restart(() => [arrived(first!.id, 4)])
    expect(states()).toEqual([
      ['二', 'sendError'],
      ['三', 'sendError'],
    ])
    // The second text turns out to have arrived only after the list was shown. Its time is now
    // later than that of the third, which still has to stay below it and remain failed.
    messages.updateCache(arrived(second!.id, 5))
    expect(states()).toEqual([
      ['二', 'unreaded'],
      ['三', 'sendError'],
    ])
  })

  test('is there whole when it was so long that it was still being uploaded', async () => {
    const content = '长'.repeat(5000)
    messages.sendTextMessage({ to: '1002', content })
    // a new connection loads everything again
    await messages.showUnsent()
    // The upload is still running in this session, so the text must not be shown as failed yet.
    expect(states()).toEqual([])
    await restart()
    expect(states()).toEqual([[content, 'sendError']])
  })

  test('is accepted when the service turns out to have it', async () => {
    messages.sendTextMessage({ to: 'g1', type: 'groupchat', content: '收到了吗' })
    const [{ id } = { id: '' }] = await sent()
    await restart()
    const from = { room: 'g1', roster: '1001' }
    const data = { content: '收到了吗', contentType: 2 }
    // The same id comes back from the service with a version, which settles that the message had
    // arrived: it is no longer temporary and no longer failed.
    messages.updateCache({ id, type: 'groupchat', from, to: '1001', sessionVersion: 7, data })
    await world.pass()
    expect(messages.get(id)).toMatchObject({ sendState: 'none', temped: false })
  })
})

describe('a question to an assistant', () => {
  // Shared by the tests of this group and emptied in place at each question, so the callback and
  // the checks see the same array.
  const states: string[] = []
  async function ask() {
    states.length = 0
    messages.sendSecretaryMessage({
      to: 'ipa_1',
      type: 'pubaccount',
      content: '天气？',
      onSendStateChange: ({ sendState }) => void states.push(sendState),
    })
    await world.pass()
    return messages.getMessageList('ipa_1')[0]!
  }
  const stored = () => world.callsOf('message.insertMessage') as { id: string; sendState: string }[]

  test('is followed until the service has it', async () => {
    const message = await ask()
    const { id } = message
    const receipt = { id, state: 1, sessionVersion: 4, dateline: 7000 } as const
    // Calls the tracking entry directly, in place of a receipt from the connection.
    messages.sendingList.get(id)!.sendCallback!(receipt)
    // Twice the waiting time passes, and still no failure is reported, so the timer was stopped.
    // The stored row keeps the state with which it was written.
    await world.pass(20_000)
    expect(states).toEqual(['sendStart', 'success'])
    expect(message).toMatchObject({ sendState: 'success', sessionVersion: 4, dateline: 7000 })
    expect([messages.sendingList.size, stored()]).toMatchObject([0, [{ id, sendState: 'sendStart' }]])
  })

  test('is stored as failed after ten seconds', async () => {
    const message = await ask()
    // Exactly the waiting time, so the timer has to fire at its limit and not only after it.
    await world.pass(10_000)
    expect([states, message.sendState]).toEqual([['sendStart', 'sendError'], 'sendError'])
    expect([messages.sendingList.size, stored().at(-1)]).toMatchObject([0, { sendState: 'sendError' }])
  })
})

test('who has read a message comes as people, without robots', () => {
  const [mentions, others] = [vi.fn(), vi.fn()]
  const data = { content: '@', contentType: 2, atuser: ['1002', '1003'] }
  const message = received({ type: 'groupchat', from: { room: 'g1', roster: '1001' }, data })
  world.answers.chat.getMessageReadMem = ({ success }) =>
    success?.({ list: ['1002', '1003'], readMem: ['1003'] })
  messages.getMessageReadMem({ id: 'm1', success: mentions })
  expect(mentions.mock.calls).toEqual([[message, message.readStatus]])
  // The service gives all who were mentioned and those who have read; 1002 is what remains when
  // the second list is taken from the first.
  expect(message.readStatus?.unReadList.map(({ id }) => id)).toEqual(['1002'])

  world.answers.chat.getNormalMessageReadMem = ({ success }) =>
    success?.({ unreadMems: ['robot_1', '1002.zeq.drumlet@im.test'], readMems: ['1003'] })
  messages.getNormalMessageReadMem({ packetId: 'm1', sessionVersion: 3, to: 'g1', success: others })
  expect(others.mock.calls[0]).toMatchObject([{ unreadList: [{ id: '1002' }], readList: [{ id: '1003' }] }])
})

test('a push to others names them', async () => {
  world.answers.chat.sendOnlineDeliverPacketByHttp = ({ category, success, error }) =>
    category === 'x' ? success?.({}) : error?.('offline')
  const push = { userIds: ['1002'], category: 'x', attributes: {} }
  await expect(messages.sendOnlinePacket(push)).resolves.toBeUndefined()
  await expect(messages.sendOnlinePacket({ ...push, category: 'y' })).rejects.toBe('offline')
  // This category would succeed, so the rejection comes from the empty list of users.
  await expect(messages.sendOnlinePacket({ ...push, userIds: [] })).rejects.toThrow('不能为空')
})
