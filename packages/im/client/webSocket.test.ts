import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { FakeClock } from '#common/testing/fakeClock'
import { JSJaCWebSocketConnection } from './connection/webSocketConnection'
import { decodeFrame, encodeFrame, JumpPacket } from './frame'
import { OPCODE } from './opcode'
import { socketOpener } from './webSocket'

const logger = { debug() {}, info() {}, warn() {}, error() {} }

let server: WebSocketServer
beforeEach(async () => {
  server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  await once(server, 'listening')
})
afterEach(() => {
  for (const client of server.clients) client.terminate()
  server.close()
})

/** A connection over a real socket, the server's end of it, and the events that the connection raised. */
async function connect() {
  const clock = new FakeClock()
  const { port } = server.address() as AddressInfo
  const connection = new JSJaCWebSocketConnection(() => `ws://127.0.0.1:${port}`, {
    openSocket: socketOpener(WebSocket),
    clock,
    socketLogger: logger,
  })
  const errors: unknown[] = []
  connection.registerHandler('onError', ({ code }: { code: string }) => void errors.push(code))
  connection.connect({ username: '1001.zeq.drumlet', password: 'token', resource: 'pc-v2.8' })
  const [link] = (await once(server, 'connection')) as [WebSocket]
  return { connection, link, errors, clock }
}

const reply = (link: WebSocket, content: unknown) =>
  link.send(encodeFrame(new JumpPacket(content, OPCODE.AUTH.SEND)))

test('logs in over a real socket, and hears when it is cut', async () => {
  const { connection, link, errors } = await connect()
  const [login] = (await once(link, 'message')) as [Buffer]
  expect([link.protocol, decodeFrame(login).opcode]).toEqual(['xmpp', OPCODE.AUTH.SEND])
  link.send('texts are not for the client')
  reply(link, { code: 200 })
  await vi.waitFor(() => expect(connection.connected()).toBe(true))
  connection.sendJumpPacket(new JumpPacket({ text: '你好' }, OPCODE.USER_MESSAGE.SEND))
  const [message] = (await once(link, 'message')) as [Buffer]
  expect(decodeFrame(message)).toEqual({ opcode: 4112, body: '{"text":"你好"}' })
  link.terminate()
  await vi.waitFor(() => expect(errors).toEqual(['1006']))
  expect(connection.connected()).toBe(false)
})

test('a socket that is dropped while it opens stays quiet', async () => {
  const { connection, errors } = await connect()
  const next = once(server, 'connection')
  connection.connect({ username: '1001.zeq.drumlet' })
  connection.connect({ username: '1001.zeq.drumlet' })
  const [link] = (await next) as [WebSocket]
  await once(link, 'message')
  reply(link, { code: 200 })
  await vi.waitFor(() => expect(connection.connected()).toBe(true))
  expect(errors).toEqual([])
})
