import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { get } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import BetterSqlite from 'better-sqlite3'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { mobileOf, samplePassword } from './company/seed'
import { type Service, startService } from './index'
import { TestClient } from './testing/client'

let service: Service
beforeAll(async () => {
  service = await startService({ control: true })
})
afterAll(() => service.stop())

test('an unknown path is told apart from an expired session', async () => {
  const response = await fetch(`${service.url}/sorrel-ec-base/nothing/here`)
  expect(response.status).toBe(404)
  expect(await response.json()).toMatchObject({ code: 404 })
})

test('a web page cannot steer the service, nor reach it under another name', async () => {
  const status = (path: string, headers: Record<string, string>) =>
    new Promise(done => get(service.url + path, { headers }, response => done(response.resume().statusCode)))
  expect(await status('/control/codes', {})).toBe(200)
  expect(await status('/control/codes', { origin: 'https://elsewhere.example' })).toBe(403)
  expect(await status('/client-settings.json', { host: 'elsewhere.example' })).toBe(403)
})

test('a rule changes the next matching answers and the request is on record', async () => {
  const client = new TestClient(service)
  await client.request('POST', '/control/rules', {
    path: '/sorrel-ec-base/*',
    status: 503,
    body: { code: 7 },
  })
  const path = '/sorrel-ec-base/config/pc/area/getCountrycode'
  expect(await client.request('GET', path)).toEqual({ code: 7 })
  expect(await client.request('GET', path)).toMatchObject({ code: 0 })
  expect(service.control.requests().filter(request => request.path === path)).toHaveLength(2)
})

test('a restart keeps keys, sessions and people', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  const file = join(folder, 'state.sqlite')
  const first = await startService({ file })
  const { accessToken } = first.control.tokens(1001)
  await first.stop()
  const second = await startService({ file })
  expect(second.settings.identityPublicKey).toBe(first.settings.identityPublicKey)
  expect(second.settings.signSuffix).toBe(first.settings.signSuffix)
  const client = new TestClient(second)
  client.cookie = `a00=${accessToken}`
  const menus = '/ombra-vortl-portal/navbar/pc/api/v3/pc/menubar/menuitems'
  expect(await client.request('GET', menus)).toHaveProperty('data.tenant.0.serviceCode', '-2')
  const login = await client.passwordLogin(mobileOf(2001), samplePassword)
  expect(login).toMatchObject({ code: 0, data: { baseUserInfo: { userName: '李四' } } })
  await second.stop()
  rmSync(folder, { recursive: true })
})

test('a file that an earlier version made is put aside', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  const file = join(folder, 'state.sqlite')
  const old = new BetterSqlite(file)
  old.exec('CREATE TABLE member (id INTEGER); INSERT INTO member VALUES (1)')
  old.close()
  const started = await startService({ file, conversations: false })
  expect(started.control.tokens(1001).imToken).toBeTruthy()
  await started.stop()
  expect(existsSync(`${file}.old`)).toBe(true)
  rmSync(folder, { recursive: true })
})
