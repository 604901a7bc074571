import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Service, startService } from '#service'
import { type ChatMember, startMember } from './chatPage'

let service: Service
let zhang: ChatMember

beforeAll(async () => {
  service = await startService()
  zhang = await startMember(service.url, 1001)
}, 120_000)
afterAll(async () => {
  await zhang?.stop()
  await service?.stop()
})

it('finds what was said in a chat, and leads to its place', async () => {
  const { page } = zhang
  await zhang.open('产品研发部')
  await (await page.waitForSelector('.chat-header [aria-label="聊天搜索"]'))!.click()
  await (await page.waitForSelector('.chat-search input'))!.click()
  await page.keyboard.type('失败用例')
  const hit = await page.waitForSelector('.chat-search .hit ::-p-text(失败用例)')
  expect(await page.$$eval('.chat-search .hit', hits => hits.length)).toBe(1)
  await hit!.click()
  await zhang.hears('失败用例')
  await (await page.waitForSelector('.chat-search'))!.waitForSelector('.found')

  await (await page.waitForSelector('.chat-search input'))!.click({ count: 3 })
  await page.keyboard.type('需求说明')
  await (await page.waitForSelector('.chat-search [role=tab] ::-p-text(文件)'))!.click()
  await page.waitForSelector('.chat-search .hit .name ::-p-text(需求说明)')
})
