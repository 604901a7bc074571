import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type PageServer, servePages } from '#runtime/browser/pageServer'

const folder = mkdtempSync(join(tmpdir(), 'pages-'))
let server: PageServer
beforeAll(async () => {
  mkdirSync(join(folder, 'pages/assets'), { recursive: true })
  writeFileSync(join(folder, 'pages/index.html'), 'page')
  writeFileSync(join(folder, 'pages/assets/ä b.js'), 'script')
  writeFileSync(join(folder, 'secret'), 'secret')
  symlinkSync(join(folder, 'secret'), join(folder, 'pages/link'))
  const made = new Map([['/made', { type: 'text/plain', body: 'made' }]])
  server = await servePages(join(folder, 'pages'), ['app.example:80'], made)
})
afterAll(async () => {
  await server.close()
  rmSync(folder, { recursive: true })
})

const ask = (path: string, { method = 'GET', host = 'app.example:80' } = {}) =>
  new Promise<unknown[]>((done, failed) => {
    const asked = request({ port: server.port, path, method, headers: { host } }, async answer => {
      let text = ''
      for await (const part of answer) text += part
      done([answer.statusCode, text])
    })
    asked.on('error', failed).end()
  })

it('serves the files of its folder, by GET, to those who know its name, and nothing else', async () => {
  expect(await ask('/index.html?x=1')).toEqual([200, 'page'])
  expect(await ask(`/assets/${encodeURIComponent('ä b.js')}`)).toEqual([200, 'script'])
  expect(await ask('/made')).toEqual([200, 'made'])
  expect(await ask('/index.html', { host: `127.0.0.1:${server.port}` })).toEqual([200, 'page'])
  for (const path of [
    '/../secret',
    '/..%2fsecret',
    '/%2e%2e/secret',
    '/link',
    '/assets',
    '/missing',
    '/%',
    '/%00',
    '//',
  ]) {
    expect([path, ...(await ask(path))]).toEqual([path, 404, ''])
  }
  expect(await ask('/index.html', { host: 'evil.example' })).toEqual([403, ''])
  expect(await ask('/index.html', { method: 'POST' })).toEqual([403, ''])
})
