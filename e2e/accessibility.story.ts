import axe from 'axe-core'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Service, startService } from '#service'
import { chatPage } from './chatPage'
import { startClient } from './client'
import { loginPage } from './loginPage'

let service: Service
let client: Awaited<ReturnType<typeof startClient>>
let page: Page
beforeAll(async () => {
  service = await startService()
  client = await startClient({ service: service.url, networkEnabled: true })
  page = await client.page('index.html')
})
afterAll(async () => {
  await client?.stop()
  await service?.stop()
})

/** What the checker finds wrong with the page, each with its place. */
async function faultsOf(page: Page) {
  await page.evaluate(axe.source)
  const { violations } = await page.evaluate(async () => {
    const { axe: checker } = globalThis as unknown as { axe: typeof axe }
    // what is still fading in has other colours
    // those that scrolling drives never end
    const passing = document.getAnimations().filter(({ timeline, effect }) => {
      const isOfTime = timeline instanceof DocumentTimeline
      return isOfTime && effect?.getComputedTiming().endTime !== Infinity
    })
    await Promise.allSettled(passing.map(({ finished }) => finished))
    return checker.run(document, {
      iframes: false,
      rules: {
        'label-content-name-mismatch': { enabled: true },
        // hints and menus lie beside the page's regions
        region: { enabled: false },
      },
    })
  })
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ target, failureSummary }) => `${id} ${target.join(' ')}: ${failureSummary}`),
  )
}

it('finds nothing wrong before the sign-in', async () => {
  const user = loginPage(page)
  await page.waitForSelector('input')
  expect(await faultsOf(page)).toEqual([])
  await user.press('扫码登录')
  await page.waitForSelector('img[alt="二维码"]')
  expect(await faultsOf(page)).toEqual([])
  await user.reload()
})

it('finds nothing wrong in conversations and behind any entry of the navigation', async () => {
  await loginPage(page).enter(1001)
  const zhang = chatPage(page)
  for (const name of ['李四', '产品研发部']) {
    await zhang.open(name)
    expect.soft(await faultsOf(page), name).toEqual([])
  }
  await page.locator('.fs-search-bar input').click()
  await page.keyboard.type('发布')
  await page.waitForSelector('.result-item')
  expect.soft(await faultsOf(page), '搜索').toEqual([])
  await page.keyboard.press('Escape')
  const entries = await page.$$('.app-summary .menu-item')
  for (const entry of entries) {
    const name = await entry.evaluate(button => button.ariaLabel)
    await entry.click()
    await page.waitForNetworkIdle({ idleTime: 300, timeout: 5000 }).catch(() => {})
    expect.soft(await faultsOf(page), name ?? '').toEqual([])
    await page.keyboard.press('Escape')
  }
  await page.locator('.nav-user-avatar').click()
  await page.locator('.row ::-p-text(设置)').click()
  await page.waitForSelector('.el-select ::-p-text(简体中文)')
  expect.soft(await faultsOf(page), '设置').toEqual([])
})
