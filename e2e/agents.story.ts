import { it } from 'vitest'
import { until } from '#common/testing/until'
import { startCompany } from './company'
import { loginPage } from './loginPage'

const [, zhang] = await startCompany([1001])

it('lets a member talk with his AI agents and put them in order', async () => {
  const { page } = zhang
  const names = () =>
    page.$$eval('.agent .name', found => found.map(name => (name as HTMLElement).innerText.trim()))
  const openAgents = async () => {
    await page.locator('nav ::-p-text(智能体)').click()
    await page.waitForSelector('.agent')
  }
  /** The agent's web app, once it says that. */
  const hears = (text: string) =>
    until(`the agent to say ${text}`, async () => {
      const app = page
        .browser()
        .targets()
        .find(target => target.url().includes('/app-resource/secretary/'))
      const shown = await app?.asPage()
      const said = await shown?.evaluate(() => document.body.innerText).catch(() => '')
      return shown && said?.includes(text) && shown
    })

  await openAgents()
  await page.locator('.agent ::-p-text(小星助理)').click()
  const app = await hears('报销、请假、会议室的事')
  await app.type('textarea', '怎么报销？')
  await app.keyboard.press('Enter')
  await hears('报销流程')
  await page.waitForSelector('.agent .preview ::-p-text(报销流程)')
  await app.type('textarea', '还没问完')
  // the client's own keys work from there, too
  await app.keyboard.down('Control')
  await app.keyboard.press('f')
  await app.keyboard.up('Control')
  await page.waitForSelector('.fs-search-bar input:focus')
  await page.keyboard.press('Escape')

  const last = (await page.$$('.agent')).at(-1)!
  await last.hover()
  const handle = (await (await last.waitForSelector('.drag'))!.boundingBox())!
  const [x, y] = [handle.x + 12, handle.y + 12]
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x, y - 40, { steps: 5 })
  await page.mouse.move(x, y - 80, { steps: 5 })
  await page.mouse.up()
  const order = ['小星助理', '差旅报销助手', '需求分析助手']
  const standsAs = (expected: string[]) =>
    until(`the order ${expected}`, async () => String(await names()) === String(expected))
  await standsAs(order)
  // by keyboard: from the row to its handle, down and up again
  await (await page.$('.agent'))!.focus()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Tab')
  await page.keyboard.press('ArrowDown')
  await standsAs([order[0]!, order[2]!, order[1]!])
  await page.keyboard.press('ArrowUp')
  await standsAs(order)

  await (await page.$$('.agent')).at(-1)!.hover()
  await page.locator('.row:last-child [aria-label=从常用移除]').click()
  await page.waitForSelector('h2 ::-p-text(常用（2）)')
  await loginPage(page).reload()
  await openAgents()
  await standsAs(order.slice(0, 2))
  await page.locator('.agent ::-p-text(小星助理)').click()
  const again = await hears('报销流程')
  await again.waitForFunction(() => document.querySelector('textarea')!.value === '还没问完')
  await loginPage(page).reload()
  await openAgents()

  await page.locator('::-p-text(我的全部智能体)').click()
  const target = await page.browser().waitForTarget(found => found.url().includes('/robotMarket/'))
  await (await target.asPage())!.locator('button ::-p-text(差旅标准、报销流程的事)').click()
  await hears('有什么可以帮您')
})
