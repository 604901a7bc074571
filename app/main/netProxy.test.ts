import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { request } from 'undici'
import { dispatchers } from '#main/netProxy'

const far = createServer((asked, response) => asked.pipe(response.setHeader('from', asked.headers.host!)))
const near = createServer((_, response) => response.writeHead(307, { location: 'http://far.invalid/' }).end())
const proxy = createServer().on('connect', (_, socket) => {
  const way = connect(portOf(far), '127.0.0.1', () => socket.write('HTTP/1.1 200 OK\r\n\r\n'))
  way.pipe(socket).pipe(way)
  for (const end of [way, socket]) end.on('error', () => {})
})
const portOf = (server: typeof far) => (server.address() as AddressInfo).port

beforeAll(async () => {
  for (const server of [far, near, proxy])
    await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
})
afterAll(() => {
  for (const server of [far, near, proxy]) server.close()
})

it('asks the browser for the way only to hosts that it does not reach, and once', async () => {
  const asked: string[] = []
  const dispatcherFor = dispatchers(
    async () => undefined,
    async url => {
      asked.push(url)
      return { host: '127.0.0.1', port: portOf(proxy) }
    },
  )
  const fetchFrom = async (url: string, body?: string) => {
    const method = body ? 'POST' : 'GET'
    const options = { dispatcher: await dispatcherFor(url), method, body, maxRedirections: 5 } as const
    const reply = await request(url, options)
    return `${String(reply.headers.from)} ${await reply.body.text()}`
  }
  // not called by a name of this computer, which no proxy is asked for
  const address = `http://0.0.0.0:${portOf(near)}/`
  expect(await fetchFrom(address)).toBe('far.invalid ')
  expect(await fetchFrom(address)).toBe('far.invalid ')
  expect(await fetchFrom('http://other.invalid/', 'text')).toBe('other.invalid text')
  expect(asked).toEqual(['http://far.invalid', 'http://other.invalid'])
})
