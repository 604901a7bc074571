/*
 * Downloads files through the tabs of the browser window and checks what the panel of downloads
 * tells about them, also after the window was closed and opened again. `openBrowser` yields the
 * strip of tabs and `openPanel` the frame that lies over it; both have to be called again for a
 * new window. `zhang.stage` supplies the place to save to and shows what was copied or opened. The
 * first test empties the list at its end, which the second relies on when it counts errors.
 */
import { rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startCompany } from './company'

/**
 * The process id keeps runs at the same time from writing to one file.
 */
const file = join(tmpdir(), `downloads-story-${process.pid}.pdf`)

const [service, zhang] = await startCompany([1001])
afterAll(() => rmSync(file, { force: true }))

/** A browser window with the page that has things to download. */
async function openBrowser() {
  const page = { url: `${service.url}/static/apps/browser` }
  await zhang.page.evaluate(
    info => globalThis.korvane.dataSync.sendToBrowser('dataSync.webPageInfo', info),
    page,
  )
  const strip = await zhang.window('browser.html#/browser')
  const tab = await strip.waitForSelector('.tab')
  return { strip, tab }
}
/** The panel lies over the tabs in a page of its own. */
async function openPanel(strip: Page) {
  await strip.locator('.download-button').click()
  return until('the panel', async () => {
    // Several frames can have such an address, so the one with a card is taken. A frame that
    // vanishes during the search counts as having none.
    const overlays = strip.frames().filter(frame => frame.url().includes('browserview'))
    for (const frame of overlays) if (await frame.$('.card').catch(() => null)) return frame
  })
}

it('keeps what tabs downloaded: to open, to find, to load again', async () => {
  const { strip } = await openBrowser()
  const download = (query: string) =>
    strip.evaluate(
      url => globalThis.korvane.invoke('browser.downloadURL', 0, url),
      `${service.url}/static/apps/file?${query}`,
    )
  // The place to save to has to be known before the download starts.
  await zhang.stage.answer(file)
  await download('size=50000&name=季度报告.pdf')
  await strip.waitForSelector('.download-button .dot:not(.active)')
  // The broken download gets a path of its own, so it can't touch the file that is opened later.
  await zhang.stage.answer(`${file}.part`)
  await download('broken=1&name=录像.mp4')

  let panel = await openPanel(strip)
  const rows = () => panel.$$eval('.row .text', found => found.map(row => (row as HTMLElement).innerText))
  const press = async (name: string, label: string) => {
    // Every row has buttons with the same titles, so the one whose row contains the name is
    // chosen. Without a match it throws with name and label, which says more than a timeout.
    const buttons = await panel.$$(`.row [title="${label}"]`)
    for (const button of buttons) {
      const isOfRow = await button.evaluate(
        (element, text) => element.closest('.row')!.textContent.includes(text),
        name,
      )
      if (isOfRow) return button.click()
    }
    throw new Error(`${name} has no ${label}`)
  }
  await panel.waitForSelector('.error ::-p-text(下载失败)')
  // The newest download stands first. The size is rounded: 50000 bytes divided by 1024 are 48.8,
  // shown as 49 KB.
  expect((await rows()).map(row => row.split('\n').slice(0, 2))).toEqual([
    ['录像.mp4', '下载失败'],
    ['季度报告.pdf', '49 KB'],
  ])
  await press('季度报告', '复制下载链接')
  await until('the address', async () => (await zhang.stage.look()).copied.includes('/static/apps/file'))
  await panel.locator('button ::-p-text(季度报告.pdf)').click()
  await until('the file', async () => (await zhang.stage.look()).opened.includes(file))

  // The file goes while the list still names it, so the panel of the next window has to notice
  // that it is missing.
  rmSync(file)
  await strip.keyboard.press('Escape')
  await strip.waitForSelector('.download-button:not(.open)')
  await strip.locator('.tab .close').click()
  await strip.waitForSelector('.tab', { hidden: true })
  const { strip: again } = await openBrowser()
  panel = await openPanel(again)
  await panel.waitForSelector('.error ::-p-text(已删除)')
  await press('季度报告', '重新下载')
  await panel.waitForSelector('button ::-p-text(季度报告.pdf)')
  // Loading again adds a row to the two that were there and doesn't replace the old one.
  expect(await rows()).toHaveLength(3)
  await panel.locator('[title="清空下载记录"]').click()
  await panel.waitForSelector('::-p-text(暂无下载记录)')
  await again.keyboard.press('Escape')
  await again.waitForSelector('.download-button:not(.open)')
})

it('tells how a download ended whose window was closed', async () => {
  const { strip } = await openBrowser()
  await zhang.stage.answer(file)
  // The three seconds keep the download running while its window closes.
  await strip.evaluate(
    url => globalThis.korvane.invoke('browser.downloadURL', 0, url),
    `${service.url}/static/apps/file?size=300000&ms=3000&name=长录音.mp3`,
  )
  await strip.waitForSelector('.download-button .dot.active')
  // The window may close before the call can answer, so the call isn't awaited and its rejection
  // is swallowed.
  void strip.evaluate(() => globalThis.korvane.invoke('win-close')).catch(() => {})
  await strip.waitForSelector('.tab', { hidden: true })
  const { strip: again } = await openBrowser()
  const panel = await openPanel(again)
  // The name becomes a button once the file is there, so this waits for the download to end
  // without its window.
  await panel.waitForSelector('button ::-p-text(长录音.mp3)')
  expect(await panel.$$eval('.row .error', found => found.length)).toBe(0)
})
