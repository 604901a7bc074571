/*
 * Runs both ends of the relayed socket over a real MessageChannel, with a fake clock and a fake
 * server socket. `connect` joins them: what the page's handlers hear goes into `heard`, and what
 * reaches the server's side goes into `done`. Messages cross asynchronously, so a test that
 * depends on a crossing waits for these lists to fill before it compares them.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { JumpPacket, encodeFrame } from './frame'
import { PORTION, relaySocket, relayedSocketOpener } from './relayedSocket'
import type { SocketHandlers } from './webSocket'

const lines: MessagePort[] = []
afterEach(() => lines.splice(0).forEach(line => line.close()))

/** Both sides over a real line. Each frame takes the page a millisecond. */
async function connect() {
  const { port1: worker, port2: page } = new MessageChannel()
  lines.push(worker)
  const clock = new FakeClock()
  const heard: unknown[] = []
  const done: unknown[] = []
  /** How much the page had heard each time that it gave way. */
  const pauses: number[] = []
  const socket = relayedSocketOpener({
    startWorker: () => worker,
    clock,
    // The argument is evaluated first, so the count is noted before the page yields.
    giveWay: () => nextTurn(pauses.push(heard.length)),
  })('ws://im', 'xmpp', {
    opened: () => heard.push('opened'),
    failed: () => heard.push('failed'),
    closed: () => heard.push('closed'),
    received(frame) {
      heard.push(frame)
      clock.advance(1)
    },
  })
  // Resolves once the page's first order has crossed, so `done` already begins with the url and
  // the protocol.
  const server = await new Promise<SocketHandlers>(opened =>
    relaySocket(page, (url, protocol, handlers) => {
      done.push(url, protocol)
      opened(handlers)
      return { send: bytes => done.push([...bytes]), close: () => done.push('close') }
    }),
  )
  return { socket, server, worker, page, clock, heard, done, pauses }
}

test('hands on a flood in its order and in short turns, and the end of the socket behind it', async () => {
  const { server, clock, heard, pauses } = await connect()
  // These are 1003 frames; behind 'opened' they cross as 500, 500 and 3.
  const frames = Array.from({ length: 2 * PORTION + 3 }, (_, place) => ({ opcode: 7, body: `"第${place}"` }))
  const broken = new ArrayBuffer(5)
  server.opened()
  for (const { opcode, body } of frames) {
    server.received(encodeFrame(new JumpPacket(JSON.parse(body), opcode)).buffer)
  }
  await vi.waitFor(() => expect(heard).toHaveLength(frames.length + 1))

  server.received('texts are not for the client')
  server.received(broken)
  server.closed()
  // A portion of 3 is neither single nor full, so the page asks for more only after 20 ms. Until
  // then the last news waits on the worker's side.
  clock.advance(20)
  await vi.waitFor(() => expect(heard).toEqual(['opened', ...frames, broken, 'closed']))
  // A frame takes 1 ms and a turn lasts 5, so the first pause comes after 'opened' and five
  // frames, which makes 6.
  expect(pauses.slice(0, 3)).toEqual([6, 11, 16])
})

test('tells of a worker that fails', async () => {
  const { worker, heard } = await connect()
  worker.dispatchEvent(new Event('error'))
  expect(heard).toEqual(['failed'])
})

test.each([
  ['the page', ['ws://im', 'xmpp', [1, 2], 'close', 'closed', 'end']],
  ['the server', ['ws://im', 'xmpp', 'closed', [1, 2], 'close', 'end']],
])('sends what it was given, and ends only when a socket that %s closes is gone', async (who, expected) => {
  const { socket, server, page, done } = await connect()
  page.close = () => void done.push('end')
  function closed() {
    done.push('closed')
    server.closed()
  }

  // Without this the worker's side would count the socket as gone, and 'end' would come before
  // 'closed' in the first case.
  server.opened()
  if (who === 'the server') closed()
  socket.send(new Uint8Array([1, 2]))
  socket.close()
  await vi.waitFor(() => expect(done).toContain('close'))
  if (who === 'the page') closed()
  expect(done).toEqual(expected)
})
