/*
 * Checks the navigation of a client whose user has six entries of his own: what fits, what moves
 * behind 更多, what can be removed, and what the list of recent uses shows. The entries are stored
 * at the service before the client starts, and the tests then change one signed-in client step by
 * step. The order matters, as the third test needs the entry that the second took out. Menus are
 * read by their labels in order and worked through their buttons.
 */
import type { ElementHandle, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { type Service, startService } from '#service'
import { TestClient } from '#service/testing/client'
import { startClient } from './client'
import { loginPage } from './loginPage'

let service: Service
let client: Awaited<ReturnType<typeof startClient>>
let page: Page
let login: ReturnType<typeof loginPage>

const menubar = '/ombra-vortl-portal/navbar/pc/api/v3/pc/menubar'
const own = ['attendance', 'approval', 'expenses', 'meeting-rooms', 'survey', 'training']

beforeAll(async () => {
  service = await startService({ conversations: false })
  const member = new TestClient(service)
  // The request is made in the name of 1001, so the entries belong to the member who signs in
  // below.
  member.cookie = `a00=${service.control.tokens(1001).accessToken}`
  const items = own.map(serviceCode => ({ serviceCode }))
  await member.request('POST', `${menubar}/personal/menuitems`, items)

  client = await startClient({ service: service.url })
  page = await client.page('index.html')
  // Low enough that four entries and 更多 fit and the other eleven go behind it. At a height of 800
  // all fifteen stand in the bar.
  await page.setViewport({ width: 1050, height: 360 })
  login = loginPage(page)
  await login.enter(1001)
})
afterAll(async () => {
  await client?.stop()
  await service?.stop()
})

const shows = (part: string, expected: string) =>
  until(`${expected} in ${part}`, async () => {
    // A number at the end of a label is cut off, so 消息 3 counts as 消息. The names are joined and
    // compared whole, so they must be complete and in order.
    const names = await page.$$eval(`${part} :is(.menu-item, .cell)`, found =>
      found.map(item => item.getAttribute('aria-label')?.replace(/ \d+$/, '') ?? item.textContent.trim()),
    )
    return names.join(' ') === expected
  })

/** Not of a dialog or menu that is about to leave: the next one may have the same button. */
async function click(part: string, name: string, button: 'left' | 'right' = 'left') {
  // The function returns the button itself, and waitForFunction hands it over to be clicked. The
  // whole name must match, not a part of it.
  const found = await page.waitForFunction(
    (selector, text) =>
      [...document.querySelectorAll(`${selector} button`)].find(
        item =>
          (item.getAttribute('aria-label') ?? item.textContent.trim()) === text &&
          !item.closest('[class*="-leave-active"]'),
      ),
    {},
    part,
    name,
  )
  await (found as ElementHandle<HTMLElement>).click({ button })
}

it('keeps the entries that do not fit behind "more", and marks it while one of them is open', async () => {
  await shows('.main-menu', '消息 通讯录 日程 文库 更多')
  await click('.main-menu', '更多')
  await shows(
    '.overflow-popover',
    '应用 工作台 智能体 任务清单 工作圈 考勤打卡 审批中心 费用报销 会议室预订 问卷调查 培训学习',
  )
  await click('.overflow-popover', '应用')
  await login.opens('/main/application')
  // 应用 is open but has no button in the bar, so the mark falls on 更多.
  await page.waitForSelector('.main-menu .active[aria-label="更多"]')
  await page.waitForSelector('.overflow-popover', { hidden: true })
})

it('takes one of the user’s own entries out of the navigation', async () => {
  await page.setViewport({ width: 1050, height: 800 })
  await shows(
    '.main-menu',
    '消息 通讯录 日程 文库 应用 工作台 智能体 任务清单 工作圈 考勤打卡 审批中心 费用报销 会议室预订 问卷调查 培训学习',
  )
  await click('.main-menu', '考勤打卡', 'right')
  await click('.menu-wrap', '从导航栏移除')
  await shows(
    '.main-menu',
    '消息 通讯录 日程 文库 应用 工作台 智能体 任务清单 工作圈 审批中心 费用报销 会议室预订 问卷调查 培训学习',
  )
})

it('lists what was used last and has no place in the navigation, until the user turns that off or clears it', async () => {
  // Two uses are written, of attendance and approval. Approval still has its place in the
  // navigation, so 考勤打卡 alone is expected in the list.
  const uses = [own[0], own[1]].map(itemId => ({ itemId, id: `xinghe2019_${itemId}`, now: Date.now() }))
  await page.evaluate(
    rows =>
      korvane.invoke(
        'db.batchInsert',
        `INSERT INTO recentUse (id, itemId, itemType, serviceCode, tenantId, timestamp)
         VALUES (@id, @itemId, 'app', @itemId, 'xinghe2019', @now)`,
        rows,
      ),
    uses,
  )
  // The rows went straight into the database, past the page; starting it anew lets it read them.
  await login.reload()
  const used = () =>
    page.$$eval('.recent-menu .menu-item', found => found.map(item => item.getAttribute('aria-label')))
  await expect.poll(used).toEqual(['考勤打卡'])

  await click('.recent-menu', '更多')
  await click('.menu-wrap', '关闭最近使用')
  await click('.confirm-wrapper', '确定')
  await page.waitForSelector('.recent-menu', { hidden: true })
  await click('.main-menu', '消息', 'right')
  await click('.menu-wrap', '开启最近使用')
  // No use was written in between, so turning the list off must have hidden it and kept its rows.
  await page.waitForSelector('.recent-menu .menu-item')

  await click('.recent-menu', '更多')
  await click('.menu-wrap', '清空最近使用数据')
  await click('.confirm-wrapper', '确定')
  await page.waitForSelector('.recent-menu', { hidden: true })
  // A hidden list is not proof enough, since turning it off hides it as well; clearing must also
  // empty the table.
  const kept = () => page.evaluate(() => korvane.invoke('db.all', 'SELECT id FROM recentUse'))
  await expect.poll(kept).toEqual([])
})

it('keeps the drawing of an entry that is chosen', async () => {
  const drawing = (state = '') =>
    page
      .waitForSelector(`.setting-menu ${state}[aria-label="云同步"] .icon svg`)
      .then(icon => icon!.evaluate(({ innerHTML }) => innerHTML))
  // The drawing is compared as markup. The second time the selector asks for the active entry, so
  // the reading waits until the choice has taken effect.
  const atRest = await drawing()
  await click('.setting-menu', '云同步')
  expect(await drawing('.active')).toBe(atRest)
})
