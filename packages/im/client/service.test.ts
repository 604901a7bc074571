/*
 * Runs whole clients against a real local service: sign-in, reconnection, a second login and a bad
 * token. The service answers in real time while the clients' timers follow a played clock, so
 * tests advance the clock and then wait for the result.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Service, startService } from '#service'
import { JumpPacket } from './frame'
import { OPCODE } from './opcode'
import { createMember } from './testing/member'

let service: Service
beforeAll(async () => {
  service = await startService()
})
afterAll(() => service.stop())

test('signs in, and comes back after a cut and from a silent link', async () => {
  const { chat, clock, status, signIn } = createMember(service, 1001)
  await signIn()
  expect(chat.getUserFullJID()).toBe(`1001.zeq.drumlet@${service.settings.imDomain}/pc-v2.8`)

  service.control.drop(1001)
  await status('error')
  clock.advance(500)
  await status('connected')

  service.control.drop(1001, { silent: true })
  // 29,999 ms of silence, one short of the 30 seconds after which the link is given up.
  clock.advance(10_000 + 19_999)
  expect(chat.isOnline()).toBe(true)
  clock.advance(1)
  expect(chat.getConnectStatus()).toBe('error')

  // A message that is written while the link is away arrives once it is back.
  const reply = vi.fn()
  const to = chat.getJIDUtil().buildUserJID(chat.getJIDUtil().getNode('2003'))
  const content = { id: 'm1', to, type: 'chat', contentType: 2, content: '{"content":"你好"}' }
  // Sent while the status is "error", so the packet has to be kept until the link is back.
  chat.getConnection().send(new JumpPacket(content, OPCODE.USER_MESSAGE.SEND), reply)
  // The same 500 ms that brought the link back after the first cut.
  clock.advance(500)
  await vi.waitFor(() => expect(reply).toHaveBeenCalledOnce())
  expect(reply.mock.calls[0]?.[0]).toMatchObject({ id: 'm1', state: 1, sessionVersion: expect.any(Number) })
  chat.logout()
})

test('gives way to a second login', async () => {
  const [first, second] = [createMember(service, 1001), createMember(service, 1001)]
  await first.signIn()
  await second.signIn()
  await first.status('conflict')
  // Gives the first client a minute in which it could try to return and push out the second.
  first.clock.advance(60_000)
  await second.status('connected')
  second.chat.logout()
})

test('hears that its token is no longer good', async () => {
  const { chat, status, signIn } = createMember(service, 1001)
  await signIn()
  chat.logout()
  chat.login({ username: '1001', token: 'forged' })
  await status('AuthError')
})
