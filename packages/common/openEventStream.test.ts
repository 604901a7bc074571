/*
 * Runs `openEventStream` against a local HTTP server, where the path picks the answer. `listen`
 * collects what the callbacks report, in order, and settles on `error` or `onclose`. The last test
 * cannot use it, since an aborted stream calls neither.
 */
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openEventStream } from './openEventStream'

const stream = { 'Content-Type': 'text/event-stream' }
const answers: Record<string, (response: ServerResponse) => void> = {
  whole(response) {
    response.writeHead(200, stream)
    // The record is cut inside its JSON, so two writes must be joined. Of what follows, the empty
    // data and the broken JSON are skipped, and the named event counts.
    response.write('data: {"result":"一')
    setTimeout(
      () => response.end('二"}\n\ndata: \n\ndata: {oops\n\nevent: x\ndata: {"finishReason":"stop"}\n\n'),
      5,
    )
  },
  broken(response) {
    response.writeHead(200, stream).write('data: {"result":"一"}\n\n')
    setTimeout(() => response.destroy(), 20)
  },
  // The type is compared as a whole, so even a charset after it is refused.
  typed: response => response.writeHead(200, { 'Content-Type': 'text/event-stream;charset=utf-8' }).end(),
  refused: response => response.writeHead(500, stream).end(),
  // Following this would lead to a good stream; the error shows that redirects are not followed.
  moved: response => response.writeHead(307, { Location: '/whole' }).end(),
}
const server = createServer(({ url = '' }, response) => answers[url.slice(1)]!(response))
let host = ''
beforeAll(async () => {
  // Port 0 lets the system pick a free one, known only once the server listens.
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  host = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => server.close())

const listen = (path: string) =>
  new Promise<unknown[]>(done => {
    const heard: unknown[] = []
    openEventStream({
      reqUrl: `${host}/${path}`,
      onResponseOK: () => void heard.push('ok'),
      success: record => void heard.push(record),
      error: () => done([...heard, 'error']),
      onclose: () => done([...heard, 'close']),
    })
  })

test.each([
  ['whole', ['ok', { result: '一二' }, { finishReason: 'stop' }, 'close']],
  ['broken', ['ok', { result: '一' }, 'error']],
  ['typed', ['error']],
  ['refused', ['error']],
  ['moved', ['error']],
])('records come in order, and whatever is no stream is a failure: %s', async (path, heard) => {
  expect(await listen(path)).toEqual(heard)
})

test('nobody hears of a stream that was ended on purpose', async () => {
  const heard: unknown[] = []
  await new Promise<void>(done => {
    const handle = openEventStream({
      reqUrl: `${host}/broken`,
      success(record) {
        heard.push(record)
        handle.abort()
        // The server cuts the connection about 20 ms after its record, so 40 ms leave time for a
        // wrong callback to show up.
        setTimeout(done, 40)
      },
      error: () => void heard.push('error'),
      onclose: () => void heard.push('close'),
    })
  })
  expect(heard).toEqual([{ result: '一' }])
})
