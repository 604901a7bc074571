/*
 * Creates a group of 5,000 members and measures three things in its chat: opening the settings,
 * scrolling through the list of members, and typing into the search of that list. The steps build
 * on each other: the settings must be open before the list can be reached, and the list before its
 * search. A first opening is left out of the figures.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { startService } from '#service'
import { startMember } from '../e2e/chatPage'
import { press } from './chat/typing'
import { report, time, within } from './report'

// The settings of a group of 5,000 members, and the list of them all.

const service = await startService()
/**
 * Ids 10001 to 14999; the owner makes the number up to 5,000.
 */
const members = Array.from({ length: 4999 }, (_, place) => 10_001 + place)
const { id } = service.control.createGroup({ name: '五千人大会', owner: 1001, members })
service.control.message({ from: 1001, to: id, type: 'groupchat', content: '大家好' })
const { page, open, stop } = await startMember(service.url, 1001)
await open('五千人大会')

/** Clicks, and waits for the picture with what it opens. */
const clickAndSee = (button: string, opened: string) =>
  page.evaluate(
    async (...selectors) => {
      const [from, to] = selectors
      document.querySelector<HTMLElement>(from!)!.click()
      while (!document.querySelector(to!)) await new Promise(requestAnimationFrame)
      // Frame callbacks run before the browser paints, so a task posted after one comes when the
      // picture is done.
      await scheduler.postTask(() => {}, { priority: 'user-blocking' })
    },
    button,
    opened,
  )
const close = () =>
  page.evaluate(async () => {
    document.querySelector<HTMLElement>('.panel-header .close')!.click()
    // Without this wait the next opening could find the panel that is still there and end too
    // early.
    while (document.querySelector('.settings')) await new Promise(requestAnimationFrame)
  })

const openSettings = () => clickAndSee('.chat-pane header [aria-label="设置"]', '.settings .cell .name')
// the first time its code and the members come
await openSettings()
await page.waitForFunction(() => document.querySelector('.all')?.textContent.includes('5000/'))
const openings: number[] = []
for (let turn = 0; turn < 9; turn++) {
  await close()
  openings.push(await time(openSettings, 1))
}
report('settings of a group of 5,000', openings.toSorted((one, other) => one - other)[4]!, 100)

await clickAndSee('.settings .all', '.panel-page .member')
const list = await page.evaluateHandle(() => {
  let box = document.querySelector('.panel-page .member')!.parentElement!
  // Climbs to the nearest ancestor that scrolls, so the bench need not know its class.
  while (!/auto|scroll/.test(getComputedStyle(box).overflowY)) box = box.parentElement!
  return box
})
await page.waitForFunction(box => box.scrollHeight > 290_000, {}, list)
const frames = await list.evaluate(async box => {
  const times: number[] = []
  let last = await new Promise<number>(requestAnimationFrame)
  for (let turn = 0; turn < 1000; turn++) {
    // 1,000 steps of 120 pixels make 120,000 in all, well within the height awaited above.
    box.scrollTop += 120
    const now = await new Promise<number>(requestAnimationFrame)
    times.push(now - last)
    last = now
  }
  return { times, isMoved: box.scrollTop > 100_000 }
})
// A list that stands still has no slow frames and would meet the bar without having been tested.
if (!frames.isMoved) throw new Error('the list did not scroll')
const slow = frames.times.filter(time => time > 25).length
report('slow frames on the way through its members', (slow / frames.times.length) * 100, 1, '%')

await page.click('.panel-page input')
// nobody types while the list still flies by
await sleep(1000)
// For 50 figures, 99 of 100 means index ceil(49.5) - 1 = 49, which is the slowest.
report(
  'from a key to its character in their search, 99 of 100',
  within(99, await press(page, '1234567890'.repeat(5))),
  50,
)
await stop()
await service.stop()
