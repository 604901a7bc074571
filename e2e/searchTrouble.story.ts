import { beforeAll, beforeEach, expect, it } from 'vitest'
import { startCompany } from './company'

const [service, zhang] = await startCompany([1001], undefined, { networkEnabled: true })
beforeAll(async () => {
  await zhang.open('李四')
  service.control.message({ from: 2001, to: 1001, content: '李四和赵六都来' })
  await zhang.hears('李四和赵六都来')
})
beforeEach(async () => {
  await zhang.page.click('.fs-search-bar input', { count: 3 })
  await zhang.page.keyboard.press('Backspace')
})

const people = '/sorrel-ec-contacts/contacts/pcUser/pc/search'
const row = (section: string, text: string) =>
  `.search-result [aria-label="${section}"] .result-item ::-p-text(${text})`
const shows = (section: string, text: string) => zhang.page.waitForSelector(row(section, text))

it('finds what lies on this computer without a network, and the rest once there is one', async () => {
  const { page } = zhang
  await page.setOfflineMode(true)
  await page.keyboard.type('李四')
  await shows('最常使用', '李四')
  await shows('消息', '李四')
  expect(await page.$(row('联系人', '李四'))).toBeNull()
  await page.setOfflineMode(false)
  await shows('联系人', '李四')
})

it('shows what is there while a service is slow, and nothing of an earlier keyword', async () => {
  const { page } = zhang
  let answer = () => {}
  service.control.addRule({ path: people, held: new Promise<void>(done => (answer = done)) })
  const late = page.waitForResponse(response => {
    const { pathname, searchParams } = new URL(response.url())
    const isAnswer = response.request().method() === 'GET'
    return isAnswer && pathname === people && searchParams.get('keywords') === '赵'
  })
  await page.keyboard.type('赵')
  await shows('消息', '赵')
  expect(await page.$(row('联系人', '赵'))).toBeNull()
  await page.keyboard.type('六')
  await shows('联系人', '赵六')
  const found = () => page.$$eval('.search-result [aria-label="联系人"] .result-item', ({ length }) => length)
  expect(await found()).toBe(1)
  answer()
  await late
  expect(await found()).toBe(1)
})
