/*
 * Runs one client against one test service and takes it through sign-in, messages, lost
 * connections, and forced and chosen sign-outs. The tests share client, page and service and
 * depend on their order: the first signs 1001 in, and later ones start with whoever the one before
 * left signed in. Counts of connections and requests are therefore compared with what they were at
 * the start of a test. The service is steered and read through its control, the client through its
 * page and its database.
 */
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { OPCODE } from '#im/client'
import { type Service, startService } from '#service'
import { TestDevice } from '#service/testing/imClient'
import { startClient } from './client'
import { loginPage } from './loginPage'
import { openNotice } from './noticePage'
import { family, tellProcess } from './processes'

let service: Service
let client: Awaited<ReturnType<typeof startClient>>
let page: Page
let login: ReturnType<typeof loginPage>

beforeAll(async () => {
  service = await startService()
  client = await startClient({ service: service.url })
  page = await client.page('index.html')
  login = loginPage(page)
})
afterAll(async () => {
  // The client goes first, so that it does not lose its service while it still runs. Either is
  // undefined if beforeAll failed early.
  await client?.stop()
  await service?.stop()
})

/** Each connection begins with the member telling that he is there. */
const connections = (member: number) =>
  service.control
    .frames(member)
    .filter(({ direction, opcode }) => direction === 'in' && opcode === OPCODE.PRESENCE.SEND).length

/** A busy client may connect once more than it has to. */
const connects = (member: number, times: number) =>
  until(`connection ${times} of ${member}`, () => connections(member) >= times)

/**
 * The name goes into the statement as it stands, so it may bring a WHERE clause along, as in the
 * last test. No answer counts as no rows.
 */
const rowsOf = (table: string) =>
  page.evaluate(async name => (await korvane.invoke('db.all', `SELECT * FROM ${name}`))?.length ?? 0, table)

const asked = (path: string) =>
  service.control.requests().filter(request => request.path.endsWith(path)).length

it('brings the whole session to life: the connection, the conversations, the settings', async () => {
  await login.enter(1001)
  await connects(1001, 1)
  await login.says('消息')
  await until('the conversations', async () => (await rowsOf('digest')) > 10)
  await until('the groups', async () => (await rowsOf('groupInfo')) > 3)
})

/**
 * $eval rejects while there is no badge, which is how zero unread messages look; the failure is
 * turned into 0.
 */
const unreadTotal = () =>
  page.$eval('.app-summary .menu-badge.count', found => Number(found.textContent)).catch(() => 0)
const shows = (unread: number) =>
  until(`${unread} unread messages`, async () => (await unreadTotal()) === unread)

it('tells of a message that comes in the background, and opens its conversation', async () => {
  // what waits for him in the sample company: messages, to-dos and a notice
  const waiting = 6 + 4 + 1
  await shows(waiting)
  await login.says('李四')
  // Minimised, the window leaves the new message unread, and the count goes from 11 to 12.
  await page.evaluate(() => korvane.invoke('win-minimize'))
  service.control.message({ from: 2001, to: 1001, content: '晚上一起吃饭吗' })
  await shows(waiting + 1)

  const popUp = await client.page('notification.html')
  service.control.message({ from: 2001, to: 1001, content: '七点见' })
  await openNotice(popUp, '七点见')
  await login.opens('/main/im/2001/chat/0')
  await until('the window', () => page.evaluate(() => korvane.invoke('win-isFocused')))

  // The conversation that is open already is read by whoever comes back to it.
  const left = waiting - 2
  // Opening the chat with 2001 reads the two new messages and two of the first eleven: 11 + 2 - 4
  // = 9.
  await shows(left)
  await page.evaluate(() => korvane.invoke('win-minimize'))
  service.control.message({ from: 2001, to: 1001, content: '我先占座' })
  await openNotice(popUp, '我先占座')
  await shows(left)
})

it('shows what the member says he is doing', async () => {
  await login.press('张三')
  await login.press('添加工作状态')
  await login.press('出差中')
  await login.press('确定')
  await page.waitForSelector('.bar .work-status ::-p-text(出差中)')
})

it('keeps what others write, and what becomes of it', async () => {
  const { id, sessionVersion } = service.control.message({ from: 2003, to: 1001, content: '晚上一起吃饭？' })
  const count = (from: string) =>
    page.evaluate(async sql => (await korvane.invoke('db.all', sql))?.length ?? 0, `SELECT id FROM ${from}`)
  // Gives back a function, so that until can run the query afresh at every try.
  const isStored = (condition: string) => async () =>
    (await count(`newMessage WHERE id = '${id}' AND ${condition}`)) === 1
  await until('the message', isStored("matchText LIKE '%吃饭%'"))
  await until(
    'the conversation',
    async () => (await count("digest WHERE id = '2003' AND lastMessage LIKE '%吃饭%'")) === 1,
  )
  const attributes = { packetId: id, sessionVersion, receiver: '1001' }
  service.control.push({ member: 1001, from: 2003, category: 'revoke', attributes })
  // The row stays, with its type changed and its searchable text emptied. A deleted row would give
  // a count of 0 and fail.
  await until('the revocation', isStored("contentType = 13 AND matchText = ''"))
})

it('connects again by itself, and does not press a service that is in trouble', async () => {
  const path = '/sorrel-ec-base/nluser/pc/getEcAccessToken'
  const before = connections(1001)
  // Forgotten before the drop, so that the requests counted below belong to this reconnection.
  service.control.forgetRequests()
  // Two answers with an error code, then the usual one: three requests in all. The first and the
  // third must lie more than 1000 apart, which rules out attempts without a pause.
  service.control.addRule({ path, body: { code: 100010003 }, times: 2 })
  service.control.drop(1001)
  await connects(1001, before + 1)
  const times = service.control.requests().flatMap(request => (request.path === path ? [request.time] : []))
  expect(times).toHaveLength(3)
  expect(times[2]! - times[0]!).toBeGreaterThan(1000)
})

it('gets a new token when the message service refuses the old one', async () => {
  // Both numbers are taken before the kick; the new connection must cost exactly one new token.
  const [before, tokens] = [connections(1001), asked('/imToken')]
  service.control.kick(1001, 401)
  await connects(1001, before + 1)
  expect(asked('/imToken')).toBe(tokens + 1)
})

/** As a sleeping computer does with all of them. */
const tellClient = (signal: 'SIGSTOP' | 'SIGCONT') =>
  family(client.process.pid!).forEach(pid => tellProcess(pid, signal))

// The steps are wrapped in functions because this table is built before beforeAll has set page and
// client.
it.each([
  ['the network comes back', () => page.setOfflineMode(true), () => page.setOfflineMode(false)],
  ['the computer wakes up', () => tellClient('SIGSTOP'), () => tellClient('SIGCONT')],
])('has the messages of the meantime when %s', async (_, leave, comeBack) => {
  const [before, unread] = [connections(1001), await unreadTotal()]
  await leave()
  // The drop comes before the message, so the old connection cannot carry it; it has to arrive by
  // way of the new one.
  service.control.drop(1001)
  service.control.message({ from: 2003, to: 1001, content: '在吗' })
  await comeBack()
  await connects(1001, before + 1)
  await shows(unread + 1)
})

it.each([
  ['a login elsewhere', () => TestDevice.connect(service, 1001), '您的账号已在其他设备登录'],
  ['a new password', () => service.control.kick(1001, 4011), '密码变更'],
  ['a kick', () => service.control.kick(1001), ''],
])('leaves after %s, and lets the next member in', async (_, happen, text) => {
  const [before, signOuts] = [connections(1001), asked('/login/out')]
  await happen()
  // The plain kick has an empty text, so no reason is looked for on the page.
  if (text) await login.says(text)
  await login.opens('/login')
  await login.says('登录')
  expect(asked('/login/out')).toBe(signOuts + 1)
  expect(await login.member()).toBeUndefined()

  await login.enter(1001)
  await connects(1001, before + 1)
})

it('leaves when the service has ended the session, without telling it so', async () => {
  const signOuts = asked('/login/out')
  // The session ends before the connection drops, so the client meets the ended session when it
  // tries to connect again.
  service.control.expire(1001)
  service.control.drop(1001)
  await login.opens('/login')
  await page.waitForSelector('.login')
  expect(asked('/login/out')).toBe(signOuts)

  // Leaves 2001 signed in, which the next test starts from.
  await login.enter(2001)
  await connects(2001, 1)
  expect(await login.member()).toBe('2001')
})

it('lets the member sign out from his own card, and shows the next one nothing of his', async () => {
  service.control.message({ from: 2002, to: 2001, content: '只告诉你' })
  service.control.message({ from: 2002, to: 3005, content: '月底盘点' })
  // Waited for first: that the text is missing later proves something only if it was here.
  await login.says('只告诉你')
  await login.press('李四')
  await login.press('退出登录')
  await login.opens('/login')
  await login.says('登录')
  expect(await login.member()).toBeUndefined()

  await login.enter(3005)
  await page.locator('.KW_IM-digest-item ::-p-text(月底盘点)').click()
  await page.waitForSelector('.KW_IM-message-item ::-p-text(月底盘点)')
  expect(await page.$eval('body', body => body.innerText)).not.toContain('只告诉你')
  // Looks past the screen into the stored messages, where the text for the earlier member must not
  // be found either.
  expect(await rowsOf("newMessage WHERE matchText LIKE '%只告诉你%'")).toBe(0)
})
