import { afterAll, beforeAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { type Service, startService } from '#service'
import { type ChatMember, startMember } from './chatPage'

let service: Service
let zhang: ChatMember
beforeAll(async () => {
  service = await startService()
  zhang = await startMember(service.url, 1001)
})
afterAll(async () => {
  await zhang?.stop()
  await service?.stop()
})

it('keeps the to-dos on the desktop current, and opens them in the client', async () => {
  const { page } = zhang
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
  await expect.poll(titles).toHaveLength(5)
  expect(await first()).toContain('杭州出差')
  await widget.evaluate(() => document.querySelector<HTMLElement>('.item')!.click())
  await until('the to-do to be read', () => widget.$eval('.item', row => !row.querySelector('.unread')))

  service.backend.workItems.decide(id, '1001', 'agree')
  await expect.poll(header).toBe('待办任务 (4)')
  expect(await titles()).not.toContain('杭州出差')

  await widget.evaluate(() => document.querySelector<HTMLElement>('header button')!.click())
  await page.waitForFunction(() => location.hash.includes('todo_digest'))
})
