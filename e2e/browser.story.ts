import { type AddressInfo, createServer } from 'node:net'
import { type Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { type Service, startService } from '#service'
import { chatPage } from './chatPage'
import { startClient } from './client'
import { loginPage } from './loginPage'

/** Breaks every connection. */
const broken = createServer(socket => socket.destroy())
const brokenAddress = () => `http://127.0.0.1:${(broken.address() as AddressInfo).port}/`
let service: Service
let client: Awaited<ReturnType<typeof startClient>>
let zhang: ReturnType<typeof chatPage>

beforeAll(async () => {
  await new Promise<void>(done => broken.listen(0, '127.0.0.1', done))
  service = await startService()
  client = await startClient({ service: service.url })
  const page = await client.page('index.html')
  await page.evaluate(() => {
    const systemSettings = { openLinkWay: 'internalBrowser' }
    localStorage.setItem('SYSTEM_SETTINGS', JSON.stringify({ 1001: { systemSettings } }))
  })
  await loginPage(page).enter(1001)
  zhang = chatPage(page)
})
afterAll(async () => {
  await client?.stop()
  await service?.stop()
  broken.close()
})

/** The page in a tab, by its title. */
const tabPage = (title: string) =>
  until(`the page ${title}`, async () => {
    const address = `title=${encodeURIComponent(title)}`
    const target = zhang.page
      .browser()
      .targets()
      .find(found => found.url().includes(address) && found.type() === 'webview')
    const page = await target?.asPage()
    return (await page?.$('main button').catch(() => undefined)) && page
  })
const press = (page: Page, text: string) =>
  page.$$eval(
    'button',
    (buttons, name) => buttons.find(({ textContent }) => textContent === name)!.click(),
    text,
  )
/** What the strip shows; the tab in front has a star. */
const shows = (strip: Page, ...titles: string[]) =>
  strip.waitForFunction(
    wanted =>
      wanted ===
      [...document.querySelectorAll('.tab')]
        .map(tab => `${tab.ariaSelected === 'true' ? '*' : ''}${tab.textContent}`)
        .join(),
    {},
    titles.join(),
  )

it('opens links of a chat in tabs, whose pages open further ones', async () => {
  const address = (title: string) => `${service.url}/static/apps/browser?title=${encodeURIComponent(title)}`
  await zhang.open('李四')
  await zhang.send(`请看 ${address('甲')} 和 ${address('乙')} 谢谢`)
  const links = await (await zhang.row('请看')).$$('a')
  for (const [at, title] of ['甲', '乙'].entries()) {
    await links[at]!.click()
    await tabPage(title)
  }
  const strip = await client.page('browser.html')
  await shows(strip, '甲', '*乙')

  const page = await tabPage('乙')
  await press(page, '写会话存储')
  await press(page, '打开标签页')
  const opened = await tabPage('新标签页')
  await shows(strip, '甲', '乙', '*新标签页')
  expect(await opened.$eval('#stored', ({ textContent }) => textContent)).toContain('试验')
  await press(page, '向它发消息')
  await opened.waitForSelector('#heard ::-p-text(hello)')
  await press(page, '关闭它')
  await shows(strip, '甲', '*乙')

  await press(page, '下一页')
  await shows(strip, '甲', '*下一页')
  await strip.locator('[title=后退]:enabled').click()
  await shows(strip, '甲', '*乙')
  await strip.waitForSelector('[title=前进]:enabled')

  // A page that does not load is a step like any other.
  await page.evaluate(url => void (location.href = url), brokenAddress())
  await strip.waitForSelector('[title=前进]:disabled')
  await strip.locator('[title=后退]:enabled').click()
  await tabPage('乙')
  await strip.locator('[title=前进]:enabled').click()
  await strip.locator('[title=后退]:enabled').click()
  await tabPage('乙')

  const isClosed = new Promise(done => strip.once('close', done))
  /** The window goes with the last one, before the keys are up again. */
  const closeByKey = async () => {
    await strip.keyboard.down('Control')
    await strip.keyboard.press('w').catch(() => {})
    await strip.keyboard.up('Control').catch(() => {})
  }
  await closeByKey()
  await shows(strip, '*甲')
  await closeByKey()
  await isClosed
})
