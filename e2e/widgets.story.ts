/*
 * Follows the to-do widget, a window of its own on the desktop, through changes made elsewhere and
 * through signing out and in. The first story creates the widget and the second needs it to be
 * there still. Changes come from the service's controls or from a second session of the same user,
 * never from the widget's page alone.
 */
import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { TestClient } from '#service/testing/client'
import { startCompany } from './company'
import { loginPage } from './loginPage'

const [service, zhang] = await startCompany([1001])

it('keeps the to-dos on the desktop current, and opens them in the client', async () => {
  const { page } = zhang
  // The widget is asked for from within the client's page, and its window is then found by the
  // route in its address.
  await page.evaluate(async () => {
    const url = await korvane.invoke('browser.genURL', 'browser.html', { hash: '/todolist' })
    await korvane.invoke('widget.create', { id: 'widget.todo.list', url })
  })
  const widget = await zhang.window('todolist')
  const titles = () => widget.$$eval('.item .title', found => found.map(title => title.textContent))
  const header = () => widget.$eval('h1', title => title.textContent?.trim())
  const first = () => widget.$eval('.item', row => row.textContent ?? '')
  await expect.poll(header).toBe('待办任务 (4)')

  const trip = { starter: '2001', handler: '1001', category: 'travel', title: '杭州出差', content: '两天' }
  const { id } = service.control.workItem(trip)
  // Four to-dos at the start and five with the trip; once it is ignored on the phone, four again.
  await expect.poll(titles).toHaveLength(5)
  await expect.poll(header).toBe('待办任务 (5)')
  expect(await first()).toContain('杭州出差')
  await widget.evaluate(() => document.querySelector<HTMLElement>('.item')!.click())
  // The click has also marked the to-do as read, which the widget must show by itself.
  await until('the to-do to be read', () => widget.$eval('.item', row => !row.querySelector('.unread')))

  const phone = new TestClient(service)
  phone.cookie = `a00=${service.control.tokens(1001).accessToken}`
  const items = '/ombra-apcom-messagecenter/client/mobile/todo/items'
  await phone.request('POST', `${items}/ignored`, { primaryIds: [id] })
  await expect.poll(header).toBe('待办任务 (4)')
  expect(await titles()).not.toContain('杭州出差')

  await widget.evaluate(() => document.querySelector<HTMLElement>('header button')!.click())
  await page.waitForFunction(() => location.hash.includes('todo_digest'))

  // whatever of it the user takes hold of
  const place = () => widget.evaluate(() => [screenX, screenY])
  const [x, y] = await place()
  const title = (await (await widget.$('h1 span'))!.boundingBox())!
  await widget.mouse.move(title.x + 5, title.y + 5)
  await widget.mouse.down()
  await widget.mouse.move(title.x + 25, title.y + 35)
  await widget.mouse.up()
  // The drag is 20 to the right and 30 down, but only that the window has moved is asked for.
  await expect.poll(place).not.toEqual([x, y])
})

it('leaves nothing on the desktop of somebody who is signed out, and brings it back with him', async () => {
  const { page } = zhang
  const keys = async () => (await zhang.stage.look()).keys.length
  // three for diagnosis, which stay, and the user's two
  await expect.poll(keys).toBe(5)
  // The service ends the session, so the client is signed out without the user's doing.
  service.control.kick(1001)
  await page.waitForFunction(() => location.hash.includes('login'))
  const widget = () =>
    page.evaluate(() => korvane.invoke('browser.getWidgetWebContentsId', 32768, 'widget.todo.list'))
  // 0 stands for no widget; once he is back, a number above it shows that it was opened again,
  // without another `widget.create`.
  await expect.poll(widget).toBe(0)
  // Of the five keys only the three for diagnosis are left.
  await expect.poll(keys).toBe(3)

  const login = loginPage(page)
  await login.says('登录')
  await login.enter(1001)
  await expect.poll(widget).toBeGreaterThan(0)
})
