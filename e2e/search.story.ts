import { beforeAll, beforeEach, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startCompany } from './company'
import { findPicker, pick } from './memberPickerPage'

const [service, zhang] = await startCompany([1001], undefined, { networkEnabled: true })
beforeAll(() => zhang.open('李四'))

async function openSearch() {
  const { keyboard } = zhang.page
  await keyboard.down('Control')
  await keyboard.press('f')
  await keyboard.up('Control')
}

/** The search opens with its key, and is empty. */
beforeEach(async () => {
  const { page } = zhang
  await page.keyboard.press('Escape')
  await page.waitForSelector('.fs-search-bar .popup', { hidden: true })
  await openSearch()
  await page.waitForSelector('.fs-search-bar .result-content')
})

const popup = (text: string) => zhang.page.waitForSelector(`.fs-search-bar ::-p-text(${text})`)
const press = async (text: string) => (await popup(text))!.click()
const rows = () =>
  zhang.page.$$eval('.search-result .result-item', found => found.map(row => (row as HTMLElement).innerText))

it('finds a message and opens it at its place, by the keys alone', async () => {
  const { page } = zhang
  await page.keyboard.type('失败用例')
  await page.waitForSelector('.result-item[aria-selected=true] ::-p-text(产品研发部)')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.chat-pane header ::-p-text(产品研发部)')
  await zhang.hears('失败用例')
  await page.waitForFunction(() => document.activeElement?.classList.contains('ql-editor'))

  await openSearch()
  await press('失败用例')
  await page.waitForSelector('.result-item[aria-selected=true] ::-p-text(产品研发部)')
})

it('shows the messages of one chat, and leads back to all chats', async () => {
  const { page } = zhang
  const selected = (text: string) =>
    page.waitForSelector(`.result-item[aria-selected=true] ::-p-text(${text})`)
  await page.keyboard.type('产品')
  await press('消息')
  // the hits of all kinds stay until those of this one come
  await page.waitForSelector('.search-result [aria-label="联系人"]', { hidden: true })
  await selected('赵六')
  await page.keyboard.press('ArrowDown')
  await selected('2条相关记录')
  await page.keyboard.press('Enter')
  await popup('共2条相关记录')
  await selected('季度复盘')
  await expect.poll(async () => (await rows()).map(row => row.includes('钱思远'))).toEqual([true, true])
  await press('共2条相关记录')
  await selected('赵六')
  await popup('发送人')
})

it('finds what somebody said in a chat, on certain days', async () => {
  const { page } = zhang
  await press('消息')
  await press('发送人')
  const people = await findPicker(page)
  await people.type('.search', '赵六')
  await pick(people, '赵六')
  await people.locator('button ::-p-text(确定)').click()
  await page.waitForSelector('.search-result .result-item')
  const byPerson = await rows()

  await press('所在会话')
  const chats = await findPicker(page)
  await pick(chats, '产品研发部')
  await chats.locator('button ::-p-text(确定)').click()
  const [onAllDays] = await until('the messages of one chat', async () => {
    const found = await rows()
    return found.length < byPerson.length && found[0]?.includes('产品研发部') && found
  })
  await page.click('.fs-search-bar .el-date-editor')
  // in its first hours a month has no day to choose
  await (await page.waitForSelector('.el-date-range-picker .arrow-left'))!.click()
  await page.waitForSelector('.el-date-table td.available')
  const newest = (await page.$$('.el-date-table td.available')).at(-1)!
  await newest.click()
  await newest.click()
  await until('the messages of one day', async () => (await rows())[0] !== onAllDays)
  await press('重置')
  await popup('输入关键字，搜索相关内容')
})

it('finds an issue of the tracker, and answers a question', async () => {
  const { page } = zhang
  await page.keyboard.type('jira 登录')
  await page.waitForSelector('.result-item ::-p-text(XH-1204)')
  await page.click('.fs-search-bar .clear')
  await page.keyboard.type('怎么报销？')
  await page.waitForSelector('.answer:not(.loading)')
  const target = await page.browser().waitForTarget(found => found.url().includes('clientAISearch'))
  const answer = (await target.asPage())!
  await answer.waitForSelector('::-p-text(报销流程)')
  await until('room for the answer', () => answer.evaluate(() => innerHeight > 0))
})

it('leads to the assistant with what nothing was found for', async () => {
  const { page } = zhang
  await page.keyboard.type('火星出差标准')
  await popup('没有相关结果，请重新输入')
  await page.locator('.suggestion:not(.waiting)').click()
  // who searches on at once does so while the assistant's page comes
  await openSearch()
  await page.keyboard.type('月球')
  const target = await page.browser().waitForTarget(found => found.url().includes('/app-resource/secretary/'))
  await (await target.asPage())!.waitForSelector('::-p-text(火星出差标准)')
  await page.keyboard.type('基地')
  expect(await page.$eval('.fs-search-bar input', input => input.value)).toBe('月球基地')
})

it('lets whoever has asked the assistant go on typing there, after a double click as well', async () => {
  const { page } = zhang
  for (const [place, count] of [
    ['.suggestion:not(.waiting)', 1],
    ['.fs-search-bar .ask', 2],
  ] as const) {
    await page.keyboard.press('Escape')
    await zhang.open('李四')
    await openSearch()
    await page.keyboard.type('水星出差标准')
    await (await page.waitForSelector(place))!.click({ count })
    await until('the keys to be for the assistant', async () => {
      await page.keyboard.type('a')
      return page.evaluate(() => document.activeElement?.matches('.light-app controlledframe'))
    })
  }
})

const people = '/sorrel-ec-contacts/contacts/pcUser/pc/search'
const row = (section: string, text: string) =>
  `.search-result [aria-label="${section}"] .result-item ::-p-text(${text})`
const shows = (section: string, text: string) => zhang.page.waitForSelector(row(section, text))

it('finds what lies on this computer without a network, and the rest once there is one', async () => {
  const { page } = zhang
  service.control.message({ from: 2001, to: 1001, content: '李四和赵六都来' })
  await page.waitForSelector('.KW_IM-digest-item ::-p-text(李四和赵六都来)')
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

it('shows all of itself in a small window with a large page', async () => {
  const { page } = zhang
  const resize = (width: number, height: number, zoomFactor: number) =>
    page.evaluate(
      async (options, zoom) => {
        await korvane.invoke('win-setBounds', { options })
        await korvane.invoke('browser.zoomFactor', null, zoom)
      },
      { width, height },
      { zoomFactor },
    )
  await resize(800, 500, 1.5)
  await page.waitForFunction(() => {
    const { left, right } = document.querySelector('.fs-search-bar .popup')!.getBoundingClientRect()
    return innerWidth <= 800 && left >= 0 && right <= innerWidth
  })
  await resize(1050, 630, 1)
})
