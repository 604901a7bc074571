import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it, onTestFinished } from 'vitest'
import { plainHttp } from './plainHttp'

const part = Buffer.alloc(1_000_000, '"')

it('reads of an address that anybody may have named the beginning alone', async () => {
  const server = createServer(async (_request, response) => {
    for (let at = 0; at < 20 && response.writable; at++) await new Promise(done => response.write(part, done))
    response.end()
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  onTestFinished(() => void server.close())
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const lengths = [
    (await plainHttp.get<string>(url, { foreign: 'file' })).data.length,
    (await plainHttp.get<Blob>(url, { foreign: 'file', responseType: 'blob' })).data.size,
    (await plainHttp.get<string>(url)).data.length,
  ]
  expect(lengths).toEqual([5_000_000, 5_000_000, 20_000_000])
})
