import { readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { beforeAll, expect, it } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import { until } from '#common/testing/until'
import { startCompany } from './company'

const [, zhang] = await startCompany([1001])
let monitor: Page
beforeAll(async () => {
  await zhang.page.evaluate(
    kind => globalThis.korvane.invoke('browser.createWindow', kind),
    BrowserType.TaskMangerWindow,
  )
  monitor = await zhang.window('task-manager')
})

const row = (title: string) => monitor.waitForSelector(`tbody tr:has([title^="${title}"])`)

it('finds the page that holds much memory, and what it holds it for', async () => {
  await row('主窗口')
  const memory = async () => {
    const cell = await (await row('主窗口'))!.$('td:nth-child(4)')
    return cell!.evaluate(({ textContent }) => Number.parseFloat(textContent))
  }
  const before = await memory()
  await zhang.page.evaluate(() => Object.assign(globalThis, { hoard: new Uint8Array(300e6).fill(1) }))
  await until('the memory to show', async () => (await memory()) > before + 200)

  await (await row('主窗口'))!.click({ count: 2 })
  await monitor.waitForSelector('.details ::-p-text(getRosterManager)')
  // The shell and the browser are the client.
  for (const main of ['Main Process', 'Main Process (']) {
    await (await row(main))!.click()
    await monitor.waitForFunction(() => !document.querySelector('footer')!.textContent.includes('结束进程'))
  }
})

it('writes down what a page holds', async () => {
  const folder = await zhang.page.evaluate(() =>
    globalThis.korvane.invoke('app-getPath', { name: 'downloads' }),
  )
  const written = () => readdirSync(String(folder)).filter(name => name.startsWith('活动监视器'))
  const button = await (await row('活动监视器'))!.waitForSelector('button ::-p-text(Snapshot)')
  await button!.click()
  try {
    await until('the snapshot', () => written().length)
    expect(written()[0]).toMatch(/\.heapsnapshot$/)
  } finally {
    for (const name of written()) rmSync(join(String(folder), name))
  }
})
