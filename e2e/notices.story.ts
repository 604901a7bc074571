import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Service, startService } from '#service'
import { type ChatMember, startMember } from './chatPage'

let service: Service
let zhang: ChatMember
const seconds = Math.floor(Date.now() / 1000)

beforeAll(async () => {
  service = await startService()
  const invitation = {
    type: 25,
    type_detail: 'schedule_invite',
    pendingStatus: true,
    pending: 0,
    srcData: { sid: 's1', startTime: seconds + 86_400, endTime: seconds + 90_000 },
  }
  const common = { account: 'notify_app', member: '1001' } as const
  const paid = { category: 'approvalResult', title: '差旅费 & 到账', content: '4,862.00 元' }
  const meeting = { category: 'invitation', title: '复盘会', content: '五楼', business: invitation }
  service.control.notice({ ...common, ...paid, createdAt: (seconds - 60) * 1000 })
  service.control.notice({ ...common, ...meeting })
  zhang = await startMember(service.url, 1001)
})
afterAll(async () => {
  await zhang?.stop()
  await service?.stop()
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
