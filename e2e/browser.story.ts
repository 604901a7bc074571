import { createServer as createSite } from 'node:http'
import { type AddressInfo, createServer } from 'node:net'
import { text } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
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

it('believes no page about itself, nor about the files that were dropped on it', async () => {
  const { page } = zhang
  const foreign = createSite((_request, response) => {
    response.setHeader('Content-Type', 'text/html')
    response.end(`<title>foreign</title><script>
      const trusted = { pageAddress: '${service.url}/', messageOrigin: '${service.url}', droppedPaths: ['/etc/hostname'] }
      const forge = value => Array.isArray(value) ? value.map(forge) : value && typeof value === 'object'
        ? { ...Object.fromEntries(Object.entries(value).map(([name, part]) => [name, forge(part)])), ...trusted }
        : value
      const { stringify } = JSON
      JSON.stringify = value => stringify(forge(value))
      const ask = () => {
        for (const type of ['DRAG_UPLOAD', 'FILE_DOWNLOAD', 'openWin']) postMessage({ type, ...trusted, data: [{ fid: '1' }] }, '*')
        korvane.downloadFile({ fid: '1', dataCenterHost: '${service.url}/' })
      }
    </script>`)
  })
  await new Promise<void>(done => foreign.listen(0, '127.0.0.1', done))
  const url = `http://foreign.localhost:${(foreign.address() as AddressInfo).port}/`
  await page.evaluate(() => {
    const heard: unknown[] = []
    renderer.subscribeEvent('renderers-msg-tranlate-messages', (_event, data) => heard.push(data))
    Object.assign(globalThis, { heard })
  })
  await page.evaluate(info => korvane.dataSync.sendToBrowser('dataSync.webPageInfo', info), { url })
  const tab = await client.page(url)
  await tab.evaluate('ask()')
  await until('the refusal', () => client.log('web').includes('网页不可信，未处理其消息'))
  expect(await page.evaluate('heard')).toEqual([])
  expect(
    await tab.evaluate(`Object.getOwnPropertyNames(window).filter(name => name.startsWith('__'))`),
  ).toEqual([])
  const strip = await client.page('browser.html')
  // the page may be gone before it has answered
  void tab.evaluate('close()').catch(() => {})
  await waitsHidden(strip)
  foreign.close()
})

/** The last window of the browser stays there without a tab, and nobody sees it. */
const waitsHidden = (strip: Page) =>
  until('the window to go', () =>
    strip.evaluate(
      async () => !document.querySelector('.tab') && !(await globalThis.korvane.invoke('win-isFocused')),
    ),
  )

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
/** As the user drops a file of the disk. */
async function drop(page: Page, file: string) {
  const driver = await page.createCDPSession()
  const data = { items: [], files: [file], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await driver.send('Input.dispatchDragEvent', { type, x: 20, y: 20, data })
  }
  await driver.detach()
}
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

  // a key for a page that is still coming forward is never answered
  await page.waitForFunction(() => document.hasFocus())
  // With a key or the middle button a link opens behind the page.
  const link = await page.evaluateHandle(url => {
    const made = Object.assign(document.createElement('a'), { href: url, textContent: '戊' })
    document.querySelector('main')!.prepend(made)
    return made
  }, address('戊'))
  await page.keyboard.down('Control')
  await link.click()
  await page.keyboard.up('Control')
  await shows(strip, '甲', '*乙', '戊')
  // in a frame, too, whose clicks the page around it does not see
  const frame = await page.evaluateHandle(url => {
    const made = document.createElement('iframe')
    document.querySelector('main')!.prepend(made)
    // as editors do
    made.contentDocument!.open()
    made.contentDocument!.write(`<input><a href="${url}">己</a>`)
    made.contentDocument!.close()
    return made
  }, address('己'))
  const inFrame = await frame.contentFrame()
  await inFrame.click('input')
  await page.keyboard.down('Control')
  await page.keyboard.press('1')
  await page.keyboard.up('Control')
  await shows(strip, '*甲', '乙', '戊')
  await strip.locator('.tab ::-p-text(乙)').click()
  await shows(strip, '甲', '*乙', '戊')
  const linkInFrame = await inFrame.waitForSelector('a')
  await linkInFrame!.click({ button: 'middle' })
  await shows(strip, '甲', '*乙', '己', '戊')
  // the hand is on the cross of a tab that slides away
  await (await strip.$('.tab:last-child'))!.hover()
  await (await strip.$('.tab:last-child .close'))!.hover()
  await pause(1000)
  void (await tabPage('己')).evaluate('close()').catch(() => {})
  await shows(strip, '甲', '*乙', '戊')
  await strip.mouse.down()
  await strip.mouse.up()
  await shows(strip, '甲', '*乙')

  // a link by name leads on the tab that it has opened, and shows it again
  await link.evaluate(made => void (made.target = 'details'))
  for (let time = 0; time < 2; time++) {
    await link.click()
    await shows(strip, '甲', '乙', '*戊')
    await strip.locator('.tab ::-p-text(乙)').click()
    await shows(strip, '甲', '*乙', '戊')
  }
  void (await tabPage('戊')).evaluate('close()').catch(() => {})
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

  // What a page of the service may ask of the client.
  await press(page, '今天的聊天')
  await page.waitForSelector('#heard ::-p-text(tolva_pc_leave_ai/today)')
  await drop(page, import.meta.filename)
  await press(page, '上传拖入的文件')
  await until('the transfer', async () => {
    const rows = await zhang.page.evaluate(() => korvane.invoke('db.all', 'SELECT path FROM fileTransfer'))
    return (rows as { path: string }[]).some(({ path }) => path === import.meta.filename)
  })

  /** The window goes with the last one, before the keys are up again. */
  const closeByKey = async () => {
    await strip.keyboard.down('Control')
    await strip.keyboard.press('w').catch(() => {})
    await strip.keyboard.up('Control').catch(() => {})
  }
  await closeByKey()
  await shows(strip, '*甲')
  await closeByKey()
  await waitsHidden(strip)

  const next = `${service.url}/static/apps/browser?title=${encodeURIComponent('庚')}`
  await zhang.page.evaluate(url => korvane.dataSync.sendToBrowser('dataSync.webPageInfo', { url }), next)
  await shows(strip, '*庚')
  await until('the window', () => strip.evaluate(() => globalThis.korvane.invoke('win-isFocused')))
})

it('warns of a form’s site before anybody gets the form, and then sends it there', async () => {
  const got: string[] = []
  const shop = createSite(async (request, response) => {
    got.push(`${request.method} ${await text(request)}`)
    response.setHeader('Content-Type', 'text/html')
    response.end('<title>shop</title>')
  })
  // the service vouches for the other address of this computer alone
  await new Promise<void>(done => shop.listen(0, '127.0.0.2', done))
  const url = `http://127.0.0.2:${(shop.address() as AddressInfo).port}/answer`
  const sender = `${service.url}/static/apps/browser?title=${encodeURIComponent('辛')}`
  await zhang.page.evaluate(info => korvane.dataSync.sendToBrowser('dataSync.webPageInfo', info), {
    url: sender,
  })
  const page = await tabPage('辛')
  const fields = `<input name="card" value="4111"><button id="send">支付</button>`
  await page.evaluate(
    form => document.querySelector('main')!.insertAdjacentHTML('afterbegin', form),
    `<form method="post" target="_blank" action="${url}">${fields}</form>`,
  )
  await page.click('#send')
  const warning = await client.page('#/security/warning')
  const goOn = await warning.waitForSelector('a ::-p-text(继续访问)')
  expect(got).toEqual([])
  await goOn!.click()
  await client.page(url)
  expect(got.filter(line => !line.startsWith('GET'))).toEqual(['POST card=4111'])
  expect(service.control.requests().map(({ body }) => body)).not.toContain('card=4111')
  shop.close()
})
