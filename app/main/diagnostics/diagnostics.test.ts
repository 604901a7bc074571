import { appendFileSync, mkdtempSync, readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { sendCrashReports } from '#main/diagnostics/crashReports'
import { toZORP } from '#main/diagnostics/uploadFiles'

const logger = new Proxy({}, { get: () => () => {} }) as never
const newFolder = () => mkdtempSync(join(tmpdir(), 'korvane-diagnostics-'))

let status = 200
let forms: FormData[] = []
const server = createServer(async (request, response) => {
  const parts: Buffer[] = []
  for await (const part of request) parts.push(part as Buffer)
  const headers = { 'content-type': request.headers['content-type'] ?? '' }
  forms.push(await new Response(Buffer.concat(parts), { headers }).formData())
  response.writeHead(status).end('stored')
})
let address: string
beforeAll(async () => {
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
})
afterAll(() => void server.close())
beforeEach(() => {
  status = 200
  forms = []
})

it('sends crashes of earlier runs, and keeps a few of those that it cannot send', async () => {
  const folder = newFolder()
  const nameOf = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
  writeFileSync(join(folder, 'mine.dmp'), 'of a user')
  for (let number = 0; number < 12; number++) {
    for (const ending of ['dmp', 'meta']) {
      const file = join(folder, `${nameOf(number)}.${ending}`)
      writeFileSync(file, 'dump')
      utimesSync(file, number, number)
    }
  }
  const send = (to: string) => sendCrashReports({ folder, address: to, version: '8.5.2-11', logger, fetch })
  await send('')
  expect(readdirSync(folder)).toHaveLength(21)
  expect(readdirSync(folder)).not.toContain(`${nameOf(1)}.dmp`)

  status = 500
  await send(address)
  expect([forms.length, readdirSync(folder).length]).toEqual([1, 21])
  status = 200
  await send(address)
  expect(readdirSync(folder)).toEqual(['mine.dmp'])
  expect(forms.at(-1)?.get('version')).toBe('8.5.2-11')
})

it('answers what became of packed logs', async () => {
  const folder = newFolder()
  writeFileSync(join(folder, 'main.log'), 'line')
  const files = [join(folder, 'main.log')]
  const log = setInterval(() => appendFileSync(files[0]!, 'line'.repeat(10_000)), 0)
  expect(await toZORP(files, folder, 'login', { address, logger, fetch })).toBe('stored')
  clearInterval(log)
  expect(forms[0]?.get('source')).toBe('login')
  expect(forms[0]?.get('file')).toMatchObject({ name: 'logs.zip', type: 'application/zip' })
  expect(await toZORP([join(folder, 'missing')], folder, 'login', { address, logger, fetch })).toBe(false)
  expect(await toZORP(files, folder, 'login', { address: 'http://127.0.0.1:1/', logger, fetch })).toBe(false)
  status = 500
  expect(await toZORP(files, folder, 'login', { address, logger, fetch })).toBe(false)
})
