import type { Page } from 'puppeteer-core'
import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startCompany } from './company'
import { openNotice } from './noticePage'

const seconds = Math.floor(Date.now() / 1000)
/** Tomorrow, when nothing else is planned. */
const evening = new Date().setHours(45, 0, 0, 0) / 1000

const [service, zhang] = await startCompany([1001], ({ control }) => {
  const invitation = {
    type: 25,
    type_detail: 'schedule_invite',
    pendingStatus: true,
    pending: 0,
    srcData: { sid: 's1', startTime: evening, endTime: evening + 3600 },
  }
  const common = { account: 'notify_app', member: '1001' } as const
  const paid = { category: 'approvalResult', title: '差旅费 & 到账', content: '4,862.00 元' }
  const meeting = { category: 'invitation', title: '复盘会', content: '五楼', business: invitation }
  control.notice({ ...common, ...paid, createdAt: (seconds - 60) * 1000 })
  control.notice({ ...common, ...meeting })
})

const titles = () => zhang.page.$$eval('article .title', found => found.map(title => title.textContent))
const tab = async (name: string) =>
  (await zhang.page.waitForSelector(`[role=tab] ::-p-text(${name})`))!.click()

it('keeps what applications tell the user until he has read it, and lets him answer on the spot', async () => {
  await zhang.press('工作通知')
  await expect.poll(titles).toEqual(['复盘会', '差旅费 & 到账', '年度体检开始预约'])

  await zhang.press('接受')
  await expect.poll(titles).toEqual(['差旅费 & 到账', '年度体检开始预约'])

  await tab('公司公告')
  await expect.poll(titles).toEqual(['年度体检开始预约'])
  const news = (await zhang.page.waitForSelector('article ::-p-text(体检)'))!
  await news.click({ button: 'right' })
  await (await zhang.page.waitForSelector('[role=menuitem] ::-p-text(标为已读)'))!.click()
  await expect.poll(titles).toEqual(['差旅费 & 到账'])

  await tab('已读通知')
  await expect.poll(titles).toEqual(['复盘会', '年度体检开始预约'])
  await zhang.page.waitForSelector('article ::-p-text(已接受)')
  await zhang.page.$eval('.head input', field => {
    Object.assign(field, { value: '复盘' }).dispatchEvent(new Event('input', { bubbles: true }))
  })
  // What a new connection brings shows beside it, whatever is searched.
  await zhang.page.waitForSelector('article .title .found ::-p-text(复盘)')
})

it('lets a long notice be read to its end, without taking it for read', async () => {
  const { page } = zhang
  const words = Array.from({ length: 60 }, (_, at) => `第${at + 1}点：请在 <周五> 前确认`).join('，')
  const notice = { account: 'notify_app', member: '1001', category: 'approvalResult' } as const
  service.control.notice({ ...notice, title: `须知 ${words}`, content: words })
  await zhang.open('李四')
  await zhang.press('工作通知')
  const row = (await page.waitForSelector('article ::-p-text(须知)'))!
  await row.hover()
  expect(await row.evaluate(article => article.getAttribute('title'))).toBe(`须知 ${words}`)
  const height = () => page.$eval('article .text', text => text.clientHeight)
  const before = await height()
  await page.locator('article ::-p-text(展开)').click()
  await expect.poll(height).toBeGreaterThan(before * 3)
  await page.waitForSelector('article .unread')
})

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
  await until('the pop-up to take the click', () =>
    popUp.evaluate(() => {
      document.querySelector<HTMLElement>('.cross')?.click()
      return !document.body.innerText.includes('欢迎')
    }),
  )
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

it('leads from a notice to the page behind it', async () => {
  const { page } = zhang
  service.control.notice({
    account: 'notify_app',
    member: '1001',
    category: 'news',
    title: '流感疫苗',
    content: '本周可以预约',
    business: { serviceCode: 'health', webUrl: `${service.url}/static/apps/health` },
  })
  await zhang.press('工作通知')
  await page.locator('[role=tab] ::-p-text(未读通知)').click()
  await page.locator('article .title ::-p-text(流感疫苗)').click()
  await page.browser().waitForTarget(target => target.url().endsWith('/static/apps/health'))
})
