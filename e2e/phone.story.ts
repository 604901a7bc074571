import puppeteer, { type Browser, type HTTPRequest } from 'puppeteer-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { assistantPages } from '#service/segments/assistant/pages'
import { findChromium } from '../scripts/setup.js'

let browser: Browser
beforeAll(async () => {
  const args = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  browser = await puppeteer.launch({ executablePath: findChromium(), args })
})
afterAll(() => browser?.close())

const home = 'http://phone.localhost/'
const types: Record<string, string> = { html: 'text/html', js: 'text/javascript', css: 'text/css' }

const links = '<a href="https://a.example/">网页</a> <a href="drumlet:x">程序</a>'
const reply = { code: '200', data: { responses: [{ data: { modelID: 1, text: links } }] } }

/** The assistant's pages as they were built, and what a robot says. No service answers anything else. */
async function answer(request: HTTPRequest) {
  if (request.url().endsWith('/robot/chat')) {
    return request.respond({ body: JSON.stringify(reply), contentType: 'application/json' })
  }
  const name = request.url().slice(home.length)
  const body = assistantPages()?.[name]
  if (!body) return request.abort()
  await request.respond({ body, contentType: types[name.split('.').at(-1)!] })
}

/** What the client of a phone offers to a page, as far as this story goes. */
function offerClient() {
  const robotList = ['写作助手', '翻译助手'].map(name => ({ aiRobotId: name, name, enableFlag: 1 }))
  const assistant = {
    getInitParams: (tell: (params: object) => void) =>
      tell({ domain: 'http://phone.localhost/', bizArgs: 'scene=robot_ai&groupId=g1' }),
    stopSpeaking() {},
    notifyToH5() {},
    notifyToKorvane: (_notice: object, tell: (reply: object) => void) => tell({ data: { robotList } }),
  }
  const succeed = ({ success }: { success: (answer: object) => void }) => success({ language: 'zh_CN' })
  const api = {
    systemType: 'android',
    safeArea: { top: 24, bottom: 0 },
    pageParam: {},
    require: () => assistant,
    gainUserInfo: succeed,
    getMultiDataCenterConfig: succeed,
    getSystemInfo: succeed,
    getUserFontSize: succeed,
    hasPermission: () => [{ granted: false }],
    addEventListener() {},
    requestPermission() {},
  }
  Object.assign(globalThis, { api })
  addEventListener('load', () => document.dispatchEvent(new CustomEvent('apiready')))
}

it('talks with the robots of a group on a phone, too', async () => {
  const page = await browser.newPage()
  await page.setViewport({ width: 390, height: 760, hasTouch: true, isMobile: true })
  await page.setRequestInterception(true)
  page.on('request', request => void answer(request))
  await page.evaluateOnNewDocument(offerClient)
  await page.goto(`${home}vpah5/index.html`)
  await page.locator('header ::-p-text(写作助手)').click()
  await page.locator('[role=dialog] ::-p-text(翻译助手)').click()
  await page.waitForSelector('::-p-text(翻译助手 智能助手为您服务)')
  expect(await page.$('[role=dialog]')).toBeNull()

  await page.locator('#ipt').fill('有链接吗？')
  await page.locator('[aria-label=发送]').click()
  await page.waitForSelector('.text ::-p-text(网页)')
  const looks = await page.$$eval('.text a', found =>
    found.map(link => getComputedStyle(link).color === getComputedStyle(link.parentElement!).color),
  )
  expect(looks).toEqual([false, true])
})
