/*
 * Tests a whole service through its addresses, as clients and steering tools reach it. Most tests
 * share one service that keeps its state in memory and has the control routes, so what one test
 * leaves behind is there for the next. The tests about restarts start services of their own on a
 * SQLite file in a temporary folder, and stop each one before the file is opened again or deleted.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { get } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import BetterSqlite from 'better-sqlite3'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { OPCODE } from '#im/client/opcode'
import { mobileOf, samplePassword } from './company/seed'
import { type Service, startService } from './index'
import { TestClient } from './testing/client'
import { TestDevice } from './testing/imClient'

let service: Service
beforeAll(async () => {
  service = await startService({ control: true })
})
afterAll(() => service.stop())

test('an unknown path is told apart from an expired session', async () => {
  // No session is sent. The router finds no route, so the 404 comes before any segment's guard
  // could ask for one.
  const response = await fetch(`${service.url}/sorrel-ec-base/nothing/here`)
  expect(response.status).toBe(404)
  expect(await response.json()).toMatchObject({ code: 404 })
})

test('a web page cannot steer the service, nor reach it under another name', async () => {
  // get sends the host header as it is given, which the last check here depends on. resume throws
  // the body away so that the connection is not held up by unread data.
  const status = (path: string, headers: Record<string, string>) =>
    new Promise(done => get(service.url + path, { headers }, response => done(response.resume().statusCode)))
  expect(await status('/control/codes', {})).toBe(200)
  // An origin is refused below /control/ only, whereas a foreign host is refused on any path, even
  // that of the settings, which need no session.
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
  // The rule is used up by one answer: the first call gets its body, the second reaches the real
  // route and gets code 0. Both calls are on record all the same.
  expect(await client.request('GET', path)).toEqual({ code: 7 })
  expect(await client.request('GET', path)).toMatchObject({ code: 0 })
  expect(service.control.requests().filter(request => request.path === path)).toHaveLength(2)
})

test('a tool in another process writes, listens and cuts the link', async () => {
  const client = new TestClient(service)
  const steer = (method: string, path: string, body?: object) =>
    client.request(method, `/control/${path}`, body)
  const device = await TestDevice.connect(service, 4006)
  for (const content of ['一', '二']) await steer('POST', 'message', { from: 4007, to: 4006, content })
  expect(await device.next(OPCODE.USER_MESSAGE.SEND)).toMatchObject({ content: '{"content":"一"}' })
  await steer('POST', 'send', { member: 4006, opcode: 4242, body: { a: 1 } })
  expect(await device.next(4242)).toEqual({ a: 1 })
  // The direction is seen from the service: the frame that the device has just received is listed
  // as out.
  expect(await steer('GET', 'frames?member=4006')).toContainEqual(
    expect.objectContaining({ direction: 'out', opcode: 4242 }),
  )

  await steer('POST', 'forget', { conversation: '4007', member: 4006, keep: 0 })
  // Emptied so that the digests call is the single entry left; toMatchObject compares the length
  // of an array too. The steering calls themselves do not show up, because paths below /control/
  // are answered without passing control.meet.
  await steer('DELETE', 'requests')
  expect(await device.rest('GET', 'contactsmessage/digests')).not.toHaveProperty('list.0.lastMessage')
  expect(await steer('GET', 'requests')).toMatchObject([
    { method: 'GET', path: expect.stringMatching(/digests$/) },
  ])

  await steer('POST', 'drop', { member: 4006 })
  await device.end()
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
  // This token was given out by the first run, and there has been no login in the second. The
  // menus can come back only if the session was read from the file.
  client.cookie = `a00=${accessToken}`
  const menus = '/ombra-vortl-portal/navbar/pc/api/v3/pc/menubar/menuitems'
  expect(await client.request('GET', menus)).toHaveProperty('data.tenant.0.serviceCode', '-2')
  const login = await client.passwordLogin(mobileOf(2001), samplePassword)
  expect(login).toMatchObject({ code: 0, data: { baseUserInfo: { userName: '李四' } } })
  await second.stop()
  rmSync(folder, { recursive: true })
})

test('a file that an earlier version made opens whole, and gets what is new', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  const file = join(folder, 'state.sqlite')
  const first = await startService({ file })
  const { id } = first.control.message({ from: 2001, to: 1001, content: '昨天写下的话' })
  await first.stop()
  const old = new BetterSqlite(file)
  // Sets the file back to an older shape: two columns and a table go, and user_version, a number
  // SQLite keeps for the program's own use, is lowered to match. The next start has to notice this
  // and add what is missing.
  old.exec('ALTER TABLE file DROP COLUMN text; ALTER TABLE member DROP COLUMN photo; DROP TABLE appointment')
  old.pragma('user_version = 7')
  old.close()

  const second = await startService({ file })
  expect(second.control.tokens(1001).imToken).toBeTruthy()
  await second.stop()
  const now = new BetterSqlite(file)
  expect(now.prepare('SELECT content FROM message WHERE id = ?').get(id)).toBeDefined()
  // A missing column would make prepare throw, so these queries also prove that the columns and
  // the table are back. Appointments stay empty because samples are put only into a newly made
  // company.
  expect(now.prepare('SELECT text FROM file').all()).not.toEqual([])
  expect(now.prepare('SELECT photo FROM member WHERE id = 1001').get()).toEqual({ photo: '' })
  expect(now.prepare('SELECT * FROM appointment').all()).toEqual([])
  now.close()
  // Only the database itself may remain once all connections are closed: no journal and no copy
  // beside it.
  expect(readdirSync(folder)).toEqual(['state.sqlite'])
  rmSync(folder, { recursive: true })
})
