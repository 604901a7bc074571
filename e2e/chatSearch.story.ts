import { expect, it } from 'vitest'
import type { Service } from '#service'
import { startCompany } from './company'

/** More than a client that signs in loads of a chat. */
function write({ control }: Service) {
  for (const content of ['最早的约定', ...Array.from({ length: 600 }, (_, count) => `第${count}条`)])
    control.message({ from: 2001, to: 1001, content })
  control.message({ from: 1001, to: 2001, content: '沙龙的场地我来订' })
}
const [service, zhang] = await startCompany([1001], write, { samples: true })

it('finds what was said in a chat, and leads to its place', async () => {
  const { page } = zhang
  await zhang.open('产品研发部')
  await page.locator('.chat-header [aria-label="聊天搜索"]').click()
  await page.waitForSelector('.chat-search input:focus')
  await page.waitForSelector('.chat-search ::-p-text(输入关键字，搜索相关内容)')
  await page.keyboard.type('失败用例')
  await expect.poll(() => page.$$eval('.chat-search .hit', hits => hits.length)).toBe(1)
  await page.locator('.chat-search .hit ::-p-text(失败用例)').click()
  await zhang.hears('失败用例')
  await (await page.waitForSelector('.chat-search'))!.waitForSelector('.found')
  // beside the search, the narrow list is for the text
  const bubble = (await (await zhang.row('失败用例'))!.$('.bubble'))!
  const share = (found: Element) => found.clientWidth / found.closest('.message-scroll')!.clientWidth
  expect(await bubble.evaluate(share)).toBeGreaterThan(0.6)

  await page.locator('.chat-search input').click({ count: 3 })
  await page.keyboard.type('需求说明')
  await page.locator('.chat-search [role=tab] ::-p-text(文件)').click()
  await page.waitForSelector('.chat-search .hit .name ::-p-text(需求说明)')

  // panels that the pointer has opened do not have the focus
  await page.locator('.chat-header [aria-label="文件记录"]').click()
  await page.waitForSelector('.chat-pane .panel ::-p-text(文件记录)')
  for (const left of [1, 0]) {
    await page.keyboard.press('Escape')
    await page.waitForFunction(
      count => document.querySelectorAll('.chat-pane .panel').length === count,
      {},
      left,
    )
  }
})

it('lets the user read what he has found, in the smallest window and in a narrower page', async () => {
  const { page } = zhang
  await zhang.open('李四')
  const isReadable = () =>
    page.$eval('.KW_IM-message-item.selected .bubble', bubble => {
      const { left, right, top } = bubble.getBoundingClientRect()
      return [left + 1, right - 1].every(x => bubble.contains(document.elementFromPoint(x, top + 9)))
    })
  for (const [width, staysOpen] of [
    [1050, true],
    [800, false],
  ] as const) {
    await page.setViewport({ width, height: 630 })
    await page.locator('.chat-header [aria-label="聊天搜索"]').click()
    await page.waitForSelector('.chat-search input:focus')
    await page.keyboard.type('沙龙的场地')
    await page.locator('.chat-search .hit').click()
    await expect.poll(async () => Boolean(await page.$('.chat-search'))).toBe(staysOpen)
    await expect.poll(isReadable).toBe(true)
    await page.keyboard.press('Escape')
    await page.waitForSelector('.chat-search', { hidden: true })
  }
})

it('lists the pictures and links of a chat', async () => {
  const { page } = zhang
  // the samples stand far down in the list
  await page.setViewport({ width: 1050, height: 1400 })
  await zhang.open('消息样例')
  await page.waitForSelector('.chat-search', { hidden: true })
  await page.locator('.chat-header [aria-label="聊天搜索"]').click()
  await page.locator('.chat-search [role=tab] ::-p-text(图片)').click()
  await page.waitForFunction(() =>
    [...document.querySelectorAll<HTMLImageElement>('.chat-search .image img')].some(
      ({ naturalWidth }) => naturalWidth > 1,
    ),
  )
  await page.locator('.chat-search [role=tab] ::-p-text(链接)').click()
  const link = await page.waitForSelector('.chat-search .hit ::-p-text(客户沙龙报名进入倒计时)')
  await link!.hover()
  await page.locator('.chat-search .hit:hover .locate').click()
  await zhang.hears('客户沙龙报名进入倒计时')
})

it('leads to what was said long ago once older messages are loaded, also when others come during the press', async () => {
  const { page } = zhang
  await zhang.open('李四')
  await page.waitForSelector('.chat-search', { hidden: true })
  await page.locator('.chat-header [aria-label="聊天搜索"]').click()
  await page.locator('.chat-search input').click()
  await page.keyboard.type('约定')
  await page.waitForSelector('.chat-search ::-p-text(本地未搜索到相关内容)')
  async function load(offer: string) {
    await page.locator(`.chat-search ::-p-text(${offer})`).click()
    await page.locator('[role=dialog] ::-p-text(开始加载)').click()
  }
  await load('加载更多聊天记录')
  await page.waitForSelector('.chat-search .hit')

  let arrive = () => {}
  const history = '/sysadmin/rest/user/drumlet/zeq/1001/msghistory/*'
  service.control.addRule({ path: history, held: new Promise<void>(done => (arrive = done)) })
  await load('继续加载')
  await page.locator('.chat-search .hit').hover()
  await page.mouse.down()
  arrive()
  await page.waitForSelector('.chat-search ::-p-text(继续加载)')
  await page.mouse.up()
  await zhang.hears('最早的约定')
})

it('leaves room for what was found in a low window, and leads to older messages', async () => {
  const { page } = zhang
  await zhang.open('产品研发部')
  await page.setViewport({ width: 800, height: 334 })
  await page.locator('.chat-header [aria-label="聊天搜索"]').click()
  await page.waitForSelector('.chat-search input:focus')
  await page.keyboard.type('发布')
  await page.waitForSelector('.chat-search .hit')
  expect(await page.$eval('.chat-search .hits', hits => hits.clientHeight)).toBeGreaterThan(150)
  const more = await page.waitForSelector('.chat-search ::-p-text(加载更多聊天记录)')
  await more!.scrollIntoView()
  await expect.poll(() => more!.isIntersectingViewport({ threshold: 1 })).toBe(true)
  await page.setViewport(null)
})
