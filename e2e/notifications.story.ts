import type { Page } from 'puppeteer-core'
import { expect, it } from 'vitest'
import { startCompany } from './company'
import { openNotice } from './noticePage'

const [service, zhang] = await startCompany([1001])

const cards = (page: Page) => page.evaluate(() => document.body.innerText.trim().split(/\n+/))

it('calls the user to one message after the other while he works elsewhere, and leads him there', async () => {
  await zhang.open('李四')
  service.control.message({ from: 2001, to: 1001, content: '在吗' })
  await zhang.hears('在吗')
  await zhang.page.evaluate(() => {
    growl({ title: '欢迎', message: '这是一条通知', timeout: 60_000 })
    return korvane.invoke('win-minimize')
  })
  const popUp = await zhang.window('notification.html')
  await expect.poll(() => cards(popUp)).toEqual(['欢迎', '这是一条通知'])
  service.control.message({ from: 2001, to: 1001, content: '发布说明好了' })
  service.control.message({ from: 2003, to: 1001, content: '一起吃饭吗' })
  await zhang.page.waitForSelector('.KW_IM-digest-item ::-p-text(一起吃饭吗)')
  await popUp.evaluate(() => document.querySelector<HTMLElement>('.cross')!.click())
  await openNotice(popUp, '发布说明好了')
  await expect.poll(() => cards(popUp)).toContain('一起吃饭吗')
  await zhang.hears('发布说明好了')
})

it('leads to a new notice also from among those that were read', async () => {
  const { page } = zhang
  await zhang.press('工作通知')
  await page.locator('[role=tab] ::-p-text(已读通知)').click()
  await page.evaluate(() => korvane.invoke('win-minimize'))
  service.control.notice({
    account: 'notify_app',
    member: '1001',
    category: 'news',
    title: '电梯检修',
    content: '周五停用',
  })
  await openNotice(await zhang.window('notification.html'), '周五停用')
  await page.waitForSelector('article .title ::-p-text(电梯检修)')
})
