/*
 * Drives the whole connection through a test client with a fake server and a clock moved by hand,
 * so that times can be checked to the millisecond. The cases follow a packet from the login
 * through the send queue to its reply, its handlers and the log. Several of them cut the link or
 * change the user in between, because the queue outlives both. What the server received is taken
 * out with `takeSent`, so each look shows only what is new since the last.
 */
import { describe, expect, test, vi } from 'vitest'
import { JumpPacket } from '../frame'
import { OPCODE } from '../opcode'
import { createTestClient } from '../testing/testClient'

function connectedClient() {
  const client = createTestClient()
  client.login()
  const connection = client.chat.getConnection()
  /** The packets that left, and how many ms after the call each did. */
  const watch = (duration: number) => {
    const left: [time: number, opcode: number, content?: unknown][] = []
    // The first round looks before the clock moves, so time 0 stands for what left during the call
    // itself. Later times are rounded up to the next 100 ms.
    for (let time = 0; time <= duration; time += 100) {
      if (time) client.clock.advance(100)
      for (const { opcode, content } of client.server.link.takeSent()) left.push([time, opcode, content])
    }
    return left
  }
  return { ...client, connection, watch }
}

const message = (id?: string) => new JumpPacket({ id, content: '{}' }, OPCODE.USER_MESSAGE.SEND)
const request = (content: object) => new JumpPacket(content, OPCODE.UPDATE_ROSTER.SEND)
const receipt = (id: string, sessionVersion = 1) =>
  new JumpPacket({ id, state: 2, sessionVersion }, OPCODE.RECEIPTS.SEND)

describe('login', () => {
  test('comes first on the socket and binds the user before the connection counts as open', () => {
    // Handlers run in the order of their registration, and the connection registered its own in
    // its constructor. That is why `bound` comes before the `auth` entry and `opened` before
    // `onConnect`.
    const steps: unknown[] = []
    const onUserBind = vi.fn(() => steps.push('bound'))
    const { chat, server } = createTestClient({ onUserBind, onOpened: () => steps.push('opened') })
    const connection = chat.getConnection()
    for (const event of ['PACKET_IN', 'auth', 'onConnect']) {
      // `push` returns the new length, a true value, and that would keep later handlers of the
      // event from being called; `void` drops it.
      connection.registerHandler(event, () => void steps.push([event, connection.connected()]))
    }
    chat.login({ username: '1001', token: 'secret-token', appType: 8, identify: 'secret-identity' })
    expect(server.link).toMatchObject({ url: 'ws://im.test:5225', sent: [] })
    server.link.open()
    expect(server.link.takeSent()).toEqual([
      {
        opcode: 1,
        content: {
          usr: '1001.zeq.drumlet',
          atk: 'secret-token',
          br: 'pc-v2.8',
          appType: 8,
          clientIdentify: 'secret-identity',
        },
      },
    ])
    // Until the login is answered, neither a whole packet nor a scrap of three bytes may raise an
    // event.
    server.link.deliver(OPCODE.USER_MESSAGE.SEND, { id: 'early' })
    server.link.deliverBytes(new Uint8Array(3))
    expect(steps).toEqual([])
    // The server binds another resource than the one asked for: `pc-v2.8` was sent and `pc-v2.8-2`
    // comes back. From here on the bound one counts.
    server.link.deliver(1, { code: 200, jid: '1001.zeq.drumlet@im.test/pc-v2.8-2' })
    expect(steps).toEqual([['PACKET_IN', false], 'bound', ['auth', false], 'opened', ['onConnect', true]])
    expect(onUserBind).toHaveBeenCalledWith('1001', 'pc-v2.8-2')
    expect(chat.getUserFullJID()).toBe('1001.zeq.drumlet@im.test/pc-v2.8-2')
  })

  test.each([
    ['never answers', undefined],
    ['answers with half a reply', { code: 200 }],
  ])('that the server %s ends, and another one is tried', (_, reply) => {
    // Calling `proceed` at once allows the new attempt.
    const { chat, server, clock } = createTestClient({ onLine: (_, proceed) => proceed() })
    chat.login({ username: '1001', token: 'im-token' })
    server.link.open()
    if (reply) server.link.deliver(OPCODE.AUTH.RECV, reply)
    clock.advance(19_999)
    expect(server.links).toHaveLength(1)
    // This makes 20.5 s in all, enough to give up the first login and open a second link; at
    // 19,999 ms the first was still waited for.
    clock.advance(501)
    expect(server.links.map(link => link.isClosed)).toEqual([true, false])
    server.link.accept()
    // The further 5 s show that nothing left over from the first attempt ends the second.
    clock.advance(5000)
    expect(chat.getConnectStatus()).toBe('connected')
  })
})

describe('sending', () => {
  test('lets one packet go every 200 ms, and other kinds only once', () => {
    const { connection, watch } = connectedClient()
    for (const name of ['a', 'b', 'c']) connection.send(request({ name }))
    // This message has no id and leaves once, at 600 ms. One with an id would come again within
    // the 5 s that are watched.
    connection.send(message())
    expect(watch(5000).map(([time]) => time)).toEqual([0, 200, 400, 600])
  })

  test('repeats a message up to five times, while others go on leaving', () => {
    const { connection, watch } = connectedClient()
    connection.send(message('m'))
    connection.send(request({ name: 'a' }))
    connection.send(request({ name: 'b' }))
    const left = watch(15_000).map(([time, opcode]) => [time, opcode])
    // Pings are left out because 15 s is longer than the ping interval of 10 s. The message leaves
    // five times, once and then `SEND_RETRAY_TIMES` (4) more, with 2200 ms between; the requests
    // take the free turns at 200 and 400.
    expect(left.filter(([, opcode]) => opcode !== OPCODE.PING.SEND)).toEqual([
      [0, 4112],
      [200, 9504],
      [400, 9504],
      [2200, 4112],
      [4400, 4112],
      [6600, 4112],
      [8800, 4112],
    ])
  })

  test('stops repeating what was acknowledged', () => {
    const { connection, watch } = connectedClient()
    connection.send(message('m'))
    connection.send(message('n'))
    // `m` leaves at 0 and 2200, `n` at 200 and 2400.
    expect(watch(3000)).toHaveLength(4)
    connection.onReceipts({ id: 'm' })
    // A receipt without an id takes nothing out of the queue, so `n` is still repeated.
    connection.onReceipts({})
    expect(watch(3000).map(([, , content]) => content)).toEqual([{ id: 'n', content: '{}' }])
  })

  test('merges equal receipts only while they wait', () => {
    const { connection, watch } = connectedClient()
    // The first receipt leaves at once and is no longer there to merge with. The second waits and
    // takes in the third, while the fourth differs in its session version: three packets in all.
    connection.send(receipt('first'))
    connection.send(receipt('first'))
    connection.send(receipt('first'))
    connection.send(receipt('first', 2))
    expect(watch(1000)).toHaveLength(3)
    connection.send(receipt('first'))
    expect(watch(1000)).toHaveLength(1)
  })

  test('loses requests while the link is down, but not messages', () => {
    const { chat, connection, server, watch } = connectedClient()
    // With the link cut, both packets are still given their turn and go nowhere. The request is
    // then done with, but the message stays queued for its next round.
    server.link.cut()
    connection.send(message('m'))
    connection.send(request({ name: 'a' }))
    expect(watch(1000)).toEqual([])
    chat.onVltValid()
    server.link.accept()
    // The queue starts again before the client hears that the connection is open, so the message
    // leaves ahead of the presence. The second 4112 is its usual repetition.
    expect(watch(3000).map(([, opcode]) => opcode)).toEqual([1, 4112, OPCODE.PRESENCE.SEND, 4112])
  })

  test('keeps the order of messages that were tried while the link was down', () => {
    const { chat, connection, server, watch } = connectedClient()
    server.link.cut()
    const ids = ['a', 'b', 'c']
    for (const id of ids) connection.send(message(id))
    // By 2300 ms `a` has had its second turn and `b` and `c` only their first. After the new login
    // they must still leave as a, b, c.
    watch(2300)
    chat.onVltValid()
    server.link.accept()
    // One second is too short for a repetition, so each message shows up once.
    const left = watch(1000).flatMap(([, opcode, content]) => (opcode === 4112 ? content : []))
    expect(left).toEqual(ids.map(id => ({ id, content: '{}' })))
  })
})

test('what a user writes before the login leaves with it, whoever was here before', () => {
  const { chat, connection, server, watch } = connectedClient()
  chat.logout()
  chat.setUser('1002')
  // Without a connection the packet is marked with the user set on the client, 1002, while the
  // connection still keeps the login of 1001. The turns during the next second therefore pass
  // without sending it.
  connection.send(message('m'))
  watch(1000)
  chat.initSDK({ app: 'zeq', etp: 'drumlet', wsurl: 'moved.test', wsport: 5225 })
  chat.login({ username: '1002', token: 'im-token' })
  // The address is asked for at each connect, so the host given after the connection was made is
  // used.
  expect(server.link.url).toBe('ws://moved.test:5225')
  server.link.accept()
  expect(watch(1000).map(([, opcode]) => opcode)).toEqual([1, 4112, OPCODE.PRESENCE.SEND])
})

test('what a user has not sent does not leave in the name of the next one', () => {
  const { chat, connection, server, watch } = connectedClient()
  server.link.cut()
  // This message is marked with 1001. Once 1002 has logged in, the marks differ at every turn and
  // it is held back, also when a repetition would be due within the 3 s.
  connection.send(message('m'))
  chat.logout()
  chat.login({ username: '1002', token: 'im-token' })
  server.link.accept()
  expect(watch(3000).map(([, opcode]) => opcode)).toEqual([1, OPCODE.PRESENCE.SEND])
})

describe('replies', () => {
  test('go to the callback that waits for them, and to the handlers otherwise', () => {
    const { connection, server, clock } = connectedClient()
    const onRoster = vi.fn()
    connection.registerHandler(OPCODE.UPDATE_ROSTER.KEY, onRoster)
    // Returning false declines the packet: it goes on to the handlers and the callback keeps
    // waiting.
    const reply = vi.fn(() => false)
    connection.send(request({ name: 'a' }), reply, 'data')
    // The second request has to wait for its turn, 200 ms after the first.
    clock.advance(200)
    connection.send(request({ id: 'own' }), reply)
    const [first, second] = server.link.takeSent().map(({ content }) => content as { id: string })
    // A packet without an id is given one, since the reply is matched by it; an id of its own is
    // kept.
    expect([first?.id, second?.id]).toEqual(['jump250314_0', 'own'])

    server.link.deliver(9504, first)
    expect(reply).toHaveBeenLastCalledWith(first, 'data')
    expect(onRoster).toHaveBeenCalledTimes(1)
    reply.mockReturnValue(true)
    // Now the callback takes the packet, so the handler is not called and the entry is gone. The
    // same packet delivered once more finds no callback and reaches the handler.
    server.link.deliver(9504, first)
    expect(onRoster).toHaveBeenCalledTimes(1)
    server.link.deliver(9504, first)
    expect(reply).toHaveBeenCalledTimes(2)
    expect(onRoster).toHaveBeenCalledTimes(2)
  })

  test('are waited for until another packet is sent more than 20 s later', () => {
    const { connection, server, clock } = connectedClient()
    const early = vi.fn()
    const late = vi.fn()
    // A sign of life every 5 s keeps the link from being quiet for 10 s, so no ping mixes with the
    // requests.
    const keepAlive = () => server.link.deliver(OPCODE.PING.RECV)
    connection.send(request({ id: 'early' }), early)
    connection.send(request({ id: 'late' }), late)
    for (let round = 0; round < 5; round++) {
      clock.advance(5000)
      keepAlive()
    }
    // After 25 s the entry is past its time but still there, because old entries are cleared only
    // when a new one is registered.
    server.link.deliver(9504, { id: 'early' })
    // Registering `next` clears `late`, which has waited about 24.8 s, more than the 20 s allowed.
    connection.send(request({ id: 'next' }), () => {})
    server.link.deliver(9504, { id: 'late' })
    expect(early).toHaveBeenCalledOnce()
    expect(late).not.toHaveBeenCalled()
  })
})

test('incoming packets reach the handlers by the name of their code, whatever came before', () => {
  const { connection, server, lines } = connectedClient()
  const heard: unknown[] = []
  for (const { KEY } of [
    OPCODE.CREATE_GROUP,
    OPCODE.ON_GROUP_UPDATE,
    OPCODE.EXIT_GROUP,
    OPCODE.KICKED_GROUP,
    OPCODE.COLLECT_GROUP,
  ]) {
    connection.registerHandler(KEY, packet => void heard.push([KEY, packet]))
  }
  // This handler throws on the first packet delivered, and the packets after it must be heard all
  // the same.
  connection.registerHandler(OPCODE.PRESENCE.KEY, () => {
    throw new Error('broken handler')
  })
  server.link.deliver(OPCODE.PRESENCE.RECV, {})
  server.link.deliverBytes(Uint8Array.of(0, 0x23, 0x34, 0, 0, 0, 1, 1, 0, 0, 0, 0, 0, 0x7b))
  server.link.deliver(9012, { id: 'g' })
  server.link.deliver(9013, { id: 'k' })
  // A packet without content still reaches its handler, with undefined.
  server.link.deliver(9527)
  server.link.deliver(9999, { id: 'unknown' })
  expect(heard).toEqual([
    ['groupUpdate', { id: 'g' }],
    ['kickedByGroup', { id: 'k' }],
    ['collectGroup', undefined],
  ])
  expect(lines.filter(({ level }) => level === 'error')).toHaveLength(2)
})

test('the log names packets and their parties, and says of texts only how long they are', () => {
  const { connection, server, lines } = connectedClient()
  // The secret stands in places the log must tell apart: inside the JSON text, under a field that
  // names nothing, in a list, and under `id`, where its spaces show that it is no plain name.
  const packet = {
    id: 'p-1',
    to: '1002.zeq@im.example',
    contentType: 2,
    content: JSON.stringify({ content: 'secret words', vlt_access_token: 'secret' }),
    extend: { title: 'secret', id: 'a secret in the place of an id', list: ['secret'] },
  }
  connection.send(new JumpPacket(packet, OPCODE.USER_MESSAGE.SEND))
  // The shortening is for the log alone; the packet itself leaves unchanged.
  expect(server.link.takeSent()).toEqual([{ opcode: 4112, content: packet }])
  server.link.deliver(4112, packet)
  expect(JSON.stringify(lines)).not.toContain('secret')
  const told = { id: 'p-1', to: '1002.zeq@im.example', contentType: 2, content: `(${packet.content.length})` }
  const logged = lines.map(({ extra }) => extra)
  expect(logged).toContainEqual(expect.objectContaining(told))
  expect(logged).toContainEqual(expect.objectContaining({ content: expect.objectContaining(told) }))
})

test('of a flood every packet is handled, and the first hundred of each second are logged', () => {
  const { connection, server, clock, lines } = connectedClient()
  const handle = vi.fn()
  connection.registerHandler('packet_in', handle)
  // The first second logs 100 of its 300 packets and the next logs its single one: 101 lines for
  // 301 handled packets.
  for (const count of [300, 1]) {
    clock.advance(1000)
    for (let packet = 0; packet < count; packet++) server.link.deliver(OPCODE.PING.RECV, { flood: true })
  }
  expect(handle).toHaveBeenCalledTimes(301)
  expect(lines.filter(({ message }) => message.startsWith('recv <type=ping'))).toHaveLength(101)
})
