/*
 * Checks the heartbeat from outside, by what the fake server receives and by the state the client
 * reports. A ping is due after 10 s without a sign of life and has 20 s to be answered, and the
 * hand-moved clock stops just before and just at these limits. A link given up is followed by a
 * new one 500 ms later where the client may reconnect.
 */
import { expect, test } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { JumpPacket } from '../frame'
import { OPCODE } from '../opcode'
import { createTestClient } from '../testing/testClient'

const PING = { opcode: OPCODE.PING.SEND }

/** Signed in 1 s ago; nobody lets the client connect again unless `reconnects`. */
function quietClient(reconnects = false) {
  const client = createTestClient({ onLine: (_, proceed) => reconnects && proceed() })
  client.login()
  return client
}

test('a quiet link is pinged 10 s after the last sign of life', () => {
  const { chat, server, clock } = quietClient()
  // With the second since the login this makes 9999 ms, one short of the interval.
  clock.advance(8999)
  expect(server.link.takeSent()).toEqual([])
  clock.advance(1)
  expect(server.link.takeSent()).toEqual([PING])
  clock.advance(19_000)
  server.link.deliver(OPCODE.PING.RECV)
  // The answer came 19 s after the ping, just in time, and the 10 s count from it anew.
  clock.advance(9999)
  expect(server.link.takeSent()).toEqual([])
  clock.advance(1)
  expect(server.link.takeSent()).toEqual([PING])
  expect(chat.isOnline()).toBe(true)
})

test('a clock that is set back does not put the ping off', () => {
  const time = new FakeClock()
  let shift = 0
  // Timers follow the real course of the fake clock, and only the reading of the time is shifted.
  // `after` is bound because it is handed over apart from its object.
  const clock = { now: () => time.now() - shift, after: time.after.bind(time) }
  const { login, server } = createTestClient({}, { given: { clock } })
  login()
  // Eight hours back makes the time since the last sign of life about -28.8 million ms. Its
  // absolute value is well over 10,000, so the ping is due; taken with its sign, it would put the
  // ping off for hours.
  shift = 8 * 3_600_000
  time.advance(10_000)
  expect(server.link.takeSent()).toEqual([PING])
})

test('replies that a callback takes are no sign of life, and neither is what the client sends', () => {
  const { chat, server, clock } = quietClient()
  clock.advance(8000)
  chat.getConnection().send(new JumpPacket({ id: 'r' }, OPCODE.UPDATE_ROSTER.SEND), () => {})
  // The callback takes this reply, so `packet_in` is not raised and the 10 s still count from the
  // login.
  server.link.deliver(OPCODE.UPDATE_ROSTER.RECV, { id: 'r' })
  server.link.takeSent()
  clock.advance(1000)
  expect(server.link.takeSent()).toEqual([PING])
})

test('a silent link is lost 20 s after the ping has left, and a new one takes its place', () => {
  const { chat, server, clock, lines } = quietClient(true)
  // The ping leaves after 9000 ms, and the rest is 1 ms less than its timeout.
  clock.advance(9000 + 19_999)
  expect(chat.getConnectStatus()).toBe('connected')
  clock.advance(1)
  expect(chat.getConnectStatus()).toBe('error')
  expect(lines).toContainEqual({ level: 'error', message: '心跳超时' })
  clock.advance(500)
  expect(server.links).toHaveLength(2)

  // A packet that falls due while the new socket opens must not disturb it.
  chat.getConnection().send(new JumpPacket({ id: 'm' }, OPCODE.USER_MESSAGE.SEND))
  clock.advance(1000)
  expect(server.links).toHaveLength(2)
  server.link.accept()
  clock.advance(3000)
  expect(chat.isOnline()).toBe(true)
  expect(server.link.takeSent().map(({ opcode }) => opcode)).toContain(OPCODE.USER_MESSAGE.SEND)
})

test('a link that is quiet while the service answers elsewhere is lost at once', async () => {
  const { chat, server, clock } = quietClient(true)
  const failed = { id: 'm', from: '1001', to: '2001', content: '{}', type: 'chat', deviceType: 'pc' } as const
  const sendAgain = () =>
    new Promise(success => chat.reSendMessage({ ...failed, contentType: 2, dateline: 1, success }))
  clock.advance(8000)
  // After 9 s of quiet no ping is out yet, so an answer from elsewhere proves nothing against the
  // link.
  await sendAgain()
  expect(chat.isOnline()).toBe(true)
  clock.advance(2000)
  // At 11 s a ping has been out for 1 s and the interval has passed. The link is given up now
  // instead of at 30 s.
  await sendAgain()
  expect(chat.isOnline()).toBe(false)
  clock.advance(500)
  expect(server.links).toHaveLength(2)
})

test('a link that fails while a ping is out does not keep the next one from being pinged', () => {
  const { chat, server, clock } = quietClient()
  clock.advance(9000)
  expect(server.link.takeSent()).toEqual([PING])
  // The ping is still unanswered here. If it were remembered as being out, starting the heartbeat
  // on the next link would plan no ping.
  server.link.cut()
  chat.onVltValid()
  server.link.accept()
  clock.advance(1000)
  server.link.takeSent()
  clock.advance(9000)
  expect(server.link.takeSent()).toEqual([PING])
})
