/*
 * Takes one client through messages beyond plain text: a chat record, a voice message, a robot's
 * greeting, a place with its map, a text that becomes a task, and a file with its summary.
 * Messages and failures are set through the service, and their effect is read from the page. The
 * tests share the open chat and build on one another; the robot's 早上好 is the text that later
 * becomes the task.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { until } from '#common/testing/until'
import { startCompany } from './company'

const group = { to: 'group_810001_5002', type: 'groupchat' } as const

const [service, zhang] = await startCompany([1001], undefined, { samples: true })
beforeAll(async () => {
  // the samples stand far down in the list
  await zhang.page.setViewport({ width: 1050, height: 1400 })
  await zhang.open('消息样例')
})

test('a chat record opens beside the chat, and closes with a click elsewhere', async () => {
  const { page } = zhang
  await (await page.waitForSelector('.KW_IM-message-item .record'))!.click()
  await page.waitForSelector('.chat-record ::-p-text(发布计划.md)')
  await page.click('.chat-header .detail')
  await page.waitForSelector('.chat-record', { hidden: true })
})

test('a voice message is played, and written down', async () => {
  const { page } = zhang
  const voice = (await page.waitForSelector('.voice .sound'))!
  await voice.click()
  await page.waitForSelector('.sound[aria-pressed=true]')
  await voice.click({ button: 'right' })
  await (await page.waitForSelector('#contextMenuId ::-p-text(转文字)'))!.click()
  // The wait is for a part of the text, the comparison after it for the whole.
  const words = await page.waitForSelector('.voice .words ::-p-text(下班前提测)')
  expect(await words!.evaluate(text => text.textContent?.trim())).toBe('通讯录那六件今天能改完，下班前提测')
})

test('a robot that wrote in a group shows what it is', async () => {
  const { page } = zhang
  await zhang.open('产品研发部')
  service.control.message({ ...group, from: 'xinghe-robot-9001', content: '早上好' })
  await (await (await zhang.row('早上好')).waitForSelector('.face'))!.click()
  await page.waitForSelector('section.page ::-p-text(熟悉项目资料)')
  await page.click('section.page [aria-label=关闭]')
  await page.waitForSelector('section.page', { hidden: true })
})

test('a picture that could not be had comes with the connection', async () => {
  const { page } = zhang
  service.control.addRule({ method: 'GET', path: '/static/map', status: 503 })
  const content = { address: '北山公园', longitude: 116.2, latitude: 39.9 }
  service.control.message({ ...group, from: 2001, contentType: 128, content: { content } })
  const isThere = (isWanted: boolean) =>
    page.waitForFunction(
      wanted => {
        const map = document.querySelector<HTMLImageElement>('.location [alt=北山公园]')
        // Reads as (naturalWidth > 0) === wanted. A picture that failed is complete too, with a
        // width of 0, so the same condition serves both states.
        return map?.complete && map.naturalWidth > 0 === wanted
      },
      {},
      isWanted,
    )
  // Seen to fail first, so that the picture at the end must have come later.
  await isThere(false)
  await page.setOfflineMode(true)
  service.control.drop(1001)
  // The client has to notice the break before the network returns; otherwise the test could go on
  // without a reconnection.
  await page.waitForSelector('.break-line')
  await page.setOfflineMode(false)
  await isThere(true)
})

test('a text becomes a task on the page of the task service', async () => {
  const { page } = zhang
  // The chat is still 产品研发部, with the message from the robot's test.
  await (await (await zhang.row('早上好')).waitForSelector('pre'))!.click({ button: 'right' })
  await (await page.waitForSelector('#contextMenuId ::-p-text(转任务)'))!.click()
  const taskPage = await until('the task page', () =>
    page
      .browser()
      .targets()
      .find(target => target.url().includes('msgTransToTask'))
      ?.asPage(),
  )
  await taskPage.waitForSelector('li ::-p-text(早上好)')
  await (await taskPage.waitForSelector('button ::-p-text(创建)'))!.click()
  await page.waitForSelector('.common-dialog', { hidden: true })
  // Kept to come back to, as the steps below leave the chat by changing the hash.
  const chat = await page.evaluate(() => location.hash)
  const go = (place: string) => page.evaluate(hash => void (location.hash = hash), place)
  await go('/main/custom?url=/sorrel-ec-logger/zul-wh/tasks/index.html')
  // The pattern wants /tasks/index.html before any #, while the client's own address has it behind
  // one.
  const list = await until('the task', () =>
    page
      .browser()
      .targets()
      // the client's own address names it, too
      .find(target => /^http[^#]+\/tasks\/index\.html/.test(target.url()))
      ?.asPage(),
  )
  await list.waitForSelector('.row ::-p-text(早上好)')
  await go(chat)
})

test('in a super group a text file comes with its summary, which the assistant knows', async () => {
  const { page } = zhang
  // Back to the samples, since the tests before this one stood in another group.
  await zhang.open('消息样例')
  await page.locator('.chat-header [aria-label=设置]').click()
  await page.locator('[role=switch][aria-label=超级群]').click()
  await page.waitForSelector('.chat-header ::-p-text(超级群)')
  await page.keyboard.press('Escape')
  // A new directory for each run lets the file keep its plain name, 上线清单.md, without meeting an
  // older copy.
  const path = join(mkdtempSync(join(tmpdir(), 'summary-')), '上线清单.md')
  writeFileSync(path, '# 上线清单\n\n周五 18:00 冻结代码。')
  await zhang.dropFile(path)
  // This is the text of the file without its heading mark, and with a space where the blank line
  // was.
  await zhang.hears('上线清单 周五 18:00 冻结代码。')
  await page.locator('.KW_IM-message-item ::-p-text(查看摘要)').click()
  await page.waitForSelector('.light-app')
})
