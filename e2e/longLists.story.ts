/*
 * Seeds one member with 130 to-dos, notices, messages and groups, then scrolls four lists of the
 * client until the wanted text shows. That text belongs to the first entry made or is the closing
 * line of the list, so a list that stopped after its newest entries would fail.
 */
import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startCompany } from './company'

const count = 130
const [, zhang] = await startCompany([1001], ({ control }) => {
  for (let at = 1; at <= count; at++) {
    // Growing times make entry 1 the oldest: 1000 for it, 130000 for entry 130. Its name is no
    // part of another, as 第11件 does not contain 第1件.
    const shared = { title: `第${at}件`, content: '', createdAt: at * 1000 }
    control.workItem({ starter: '2001', handler: '1001', category: 'travel', ...shared })
    control.notice({ account: 'notify_app', member: '1001', category: 'approvalResult', ...shared })
    control.message({ from: 2001, to: 1001, content: `第${at}句` })
    control.createGroup({ name: `第${at}组`, owner: 1001, members: [1001, 2001] })
  }
})

/** Goes to the end of a list as often as it goes on. */
const readsTo = (text: string, place: string) =>
  until(`${text} at the end of ${place}`, () =>
    zhang.page.evaluate(
      (selector, words) => {
        // This runs again at every try, so a list that has grown since the last look is scrolled
        // to its new end.
        const list = document.querySelector<HTMLElement>(selector)
        list?.scrollTo(0, list.scrollHeight)
        return list?.innerText.includes(words)
      },
      place,
      text,
    ),
  )

it('leads to the end of each list, also in a window that shows the first page whole', async () => {
  const { page } = zhang
  await page.setViewport({ width: 2560, height: 2600 })
  await zhang.press('待办任务')
  await readsTo('第1件', '.centre .rows')
  await zhang.press('工作通知')
  await readsTo('第1件', '.pane .rows')

  await zhang.open('李四')
  await page.locator('.chat-header [aria-label="聊天搜索"]').click()
  await page.waitForSelector('.chat-search input:focus')
  await page.keyboard.type('句')
  await readsTo('第1句', '.chat-search .hits')

  await page.keyboard.down('Control')
  await page.keyboard.press('f')
  await page.keyboard.up('Control')
  await page.waitForSelector('.fs-search-bar .result-content')
  await page.keyboard.type('组')
  await page.locator('.fs-search-bar [role=tab] ::-p-text(群组)').click()
  await readsTo('已经到底了', '.search-result .list')
  // The closing line could also stand under a list that was cut short, so the rows are counted as
  // well.
  expect(await page.$$eval('.search-result .result-item', rows => rows.length)).toBeGreaterThanOrEqual(count)
})
