/*
 * Drives the application centre as a user would, with puppeteer on a client's page, and waits for
 * the names and elements that must appear. The stories work through the helpers that `centre`
 * binds to one page. They share one service, `client` and `li`, and their order counts: the first
 * arranges the common applications, the third expects that arrangement after a restart, and the
 * last looks at the client that the third has started.
 */
import type { ElementHandle, Page } from 'puppeteer-core'
import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { TestClient } from '#service/testing/client'
import { startMember } from './chatPage'
import { startReturning } from './company'

/** What a user of the application centre reads and does. */
function centre(page: Page) {
  const names = (part: string) =>
    page.$$eval(`${part} :is(.app-tile, .app-manage) .name`, found => found.map(name => name.textContent))
  return {
    page,
    enter: () => page.locator('.main-menu [aria-label="应用"]').click(),
    // Compares just the leading names: with ['问卷调查'] expected, a list that goes on with other
    // names passes too, while a different first name keeps it waiting.
    shows: (part: string, expected: string[]) =>
      until(
        `${expected.join()} in ${part}`,
        async () => (await names(part)).slice(0, expected.length).join() === expected.join(),
      ),
    async press(text: string) {
      const button = await page.waitForSelector(`button::-p-text(${text})`)
      // Clicked by script on the element itself, so it does not matter where the button lies or
      // what covers it.
      await (button as ElementHandle<HTMLElement>).evaluate(found => found.click())
    },
    /** An entry of the first tile's menu. */
    async choose(entry: string) {
      // The pointer goes from the tile to its button to the entry, and is then parked at (9, 9),
      // so that no hover is carried into the next step.
      await page.locator('.all-applications .app-tile').hover()
      await page.locator('.all-applications .more').hover()
      await page.locator(`.menu ::-p-text(${entry})`).click()
      await page.mouse.move(9, 9)
    },
    async drag(from: string, to: string) {
      // Both points are measured before the mouse goes down, as the cards may move during the
      // drag. Four steps give the page moves in between instead of one jump.
      const start = await (await page.waitForSelector(from))!.clickablePoint()
      const end = await (await page.waitForSelector(to))!.clickablePoint()
      await page.mouse.move(start.x, start.y)
      await page.mouse.down()
      await page.mouse.move(end.x, end.y, { steps: 4 })
      await page.mouse.up()
    },
  }
}

const { service, start, first } = await startReturning(2001, { conversations: false })
let client = first
let li = centre(client.page)

/**
 * What the drag in the first story leads to, and what must still stand in the third.
 */
const order = ['问卷调查', '考勤打卡', '审批中心']

it('opens an application, and keeps it at hand where the user wants it', async () => {
  await li.enter()
  await li.page.locator('#search-application').fill('问卷')
  await li.shows('.all-applications', ['问卷调查'])
  await li.page.locator('.all-applications .open').click()
  await until('the application', async () =>
    li.page
      .browser()
      .targets()
      .some(target => target.url().includes('/apps/survey')),
  )
  await li.choose('添加至常用')
  await li.page.waitForSelector('.common-applications .name::-p-text(问卷调查)')
  await li.choose('添加至导航栏')
  await li.page.waitForSelector('.main-menu [aria-label="问卷调查"]')

  await li.page.locator('[aria-label=管理]').click()
  await li.drag('#cardsurvey', '#cardattendance')
  await li.press('保存')
  await li.shows('.common-applications', order)
})

it('leads from an invoice to its claim, and back to what became of it', async () => {
  await li.page.locator('#search-application').fill('发票')
  await li.page.locator('.all-applications .open').click()
  const page = await until('the invoices', async () => {
    const targets = li.page.browser().targets()
    // Undefined as long as no such tab is open, so the search is repeated.
    return targets.find(target => target.url().includes('/apps/invoices'))?.asPage()
  })
  await page.locator('td ::-p-text(四季餐饮)').click()
  await page.locator('button::-p-text(去报销)').click()
  await page.waitForFunction(
    () => document.querySelector<HTMLInputElement>('[name=金额]')?.value === '486.00',
  )
  await page.locator('form button::-p-text(提交)').click()
  await page.locator('main ::-p-text(金额 486.00 元)').wait()
  await page.locator('[aria-label=返回]').click()
  await page.waitForSelector('dd::-p-text(报销中)')
  await li.page.locator('#search-application').fill('')
})

it('shows the same at the next start, also when the service is gone', async () => {
  await client.stop()
  // Added between stop and start, so the new client gets no answer from these paths: the order it
  // shows must have been kept from before.
  service.control.addRule({ path: '/ombra-vortl-portal/apply/*', status: 503, times: 99 })
  client = await start()
  li = centre(client.page)
  await li.enter()
  await li.shows('.common-applications', order)
  service.control.clearRules()
})

it('shows everybody what an administrator decides', async () => {
  const zhang = await startMember(service.url, 1001)
  const own = centre(zhang.page)
  await own.enter()
  await own.press('设置')
  for (const step of ['下一步', '下一步', '我知道了']) await own.press(step)
  await own.press('保存')
  // Since `press` reaches covered buttons as well, the end of the dialog has to be waited for
  // here.
  await own.page.waitForSelector('[role=dialog]', { hidden: true })

  await own.press('设置')
  await own.press('广告图设置')
  await own.press('添加广告图')
  await own.page.waitForSelector('input[type=file]')
  // The picture is made in the page itself. A file input takes its files only as a FileList, which
  // DataTransfer supplies, and setting them by script fires no event, so the change is announced
  // by hand.
  await own.page.evaluate(async () => {
    const canvas = new OffscreenCanvas(808, 144)
    canvas.getContext('2d')!.fillRect(0, 0, 9, 9)
    const files = new DataTransfer()
    files.items.add(new File([await canvas.convertToBlob()], '横幅.png', { type: 'image/png' }))
    const input = document.querySelector<HTMLInputElement>('input[type=file]')!
    input.files = files.files
    input.dispatchEvent(new Event('change'))
  })
  await own.page.waitForSelector('.picture.chosen:not(.busy)')
  await own.press('提交')
  // The parentheses are escaped for the selector. The 3 in this count returns below as the number
  // of slides another member gets.
  await own.page.waitForSelector('::-p-text(广告图 \\(3/10\\))')
  await zhang.stop()

  await li.page.locator('[aria-label=刷新]').click()
  await li.page.waitForFunction(() => document.querySelectorAll('.banners .slide').length === 3)
  const newcomer = new TestClient(service)
  newcomer.cookie = `a00=${service.control.tokens(2003).accessToken}`
  const list = await newcomer.request('GET', '/ombra-vortl-portal/apply/pc/api/v1/app/common/serviceVO')
  // Arrays must agree in length, so this asks for nine entries; the empty objects leave open which
  // ones follow the first two.
  expect(list.data).toMatchObject([
    { serviceName: '目标管理' },
    { serviceName: '考勤打卡' },
    {},
    {},
    {},
    {},
    {},
    {},
    {},
  ])
})
