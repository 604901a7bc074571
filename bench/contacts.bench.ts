/*
 * Measures a contact list of 5,000 friends: moving between two entries of the column, and
 * scrolling through the full list. The friends are computed from their index alone, so each run
 * has the same names, and they are laid into the service before the member's page starts. Timing
 * begins only after the pane shows the count of 5000.
 */
import { startService } from '#service'
import { startMember } from '../e2e/chatPage'
import { report, within } from './report'

// Somebody with 5,000 friends looks through them.

const surnames = '王李张刘陈杨黄赵吴周徐孙马朱胡郭何高林罗郑梁谢宋唐许韩冯邓曹彭曾萧田董袁潘于蒋蔡'
const names = '伟芳娜敏静丽强磊军洋勇艳杰娟涛明超秀霞平刚桂英华玉兰飞雪梅鑫'
/**
 * The steps of 7 and 13 mix the given names. Index 1 takes 李, names[7] 磊 and names[13] 娟, which
 * makes 李磊娟.
 */
const friend = (index: number) => ({
  jid: `${50_000 + index}.zeq.drumlet@im.xinghe.example`,
  name: surnames[index % surnames.length]! + names[(index * 7) % names.length] + names[(index * 13) % 29],
  subscription: 'both',
})
const friends = Array.from({ length: 5000 }, (_, index) => friend(index))

const service = await startService({ conversations: false })
const path = '/sysadmin/rest/user/drumlet/zeq/1001/roster/page'
for (let start = 0; start < friends.length; start += 500) {
  service.control.addRule({ path, status: 200, body: friends.slice(start, start + 500) })
}
const { page, stop } = await startMember(service.url, 1001)
await page.locator('.main-menu ::-p-text(通讯录)').click()
await page.waitForSelector('#rouv .contacts-pane')
await page.locator('.column ::-p-text(我的好友)').click()
await page.waitForSelector('.contacts-pane h2 ::-p-text(5000)')

/** From a click on an entry of the column until its page is painted. */
const open = (entry: string, content: string) =>
  page.evaluate(
    async (text, selector) => {
      const rows = [...document.querySelectorAll<HTMLElement>('.column .row')]
      // The page's own clock is read, so the driver's way to the browser and back is not counted.
      const begin = performance.now()
      rows.find(row => row.innerText.includes(text))!.click()
      do await new Promise(requestAnimationFrame)
      while (
        !document.querySelector('#rouv h2')?.textContent.includes(text) ||
        !document.querySelector(`#rouv ${selector}`)
      )
      return performance.now() - begin
    },
    entry,
    content,
  )

const [others, ofFriends]: number[][] = [[], []]
// The two entries take turns, since one that is already open would meet both conditions at the
// first frame.
for (let turn = 0; turn < 9; turn++) {
  others!.push(await open('特别关注', 'h2'))
  ofFriends!.push(await open('我的好友', '.member-module'))
}
report('from one entry to the next', within(50, others!), 100)
report('5,000 friends on the screen', within(50, ofFriends!), 300)

const frames = await page.evaluate(async () => {
  const list = document.querySelector('#rouv .tiles > *')!
  const times: number[] = []
  let last = await new Promise(requestAnimationFrame)
  for (let frame = 0; frame < 300; frame++) {
    list.scrollTop += 60
    const now = await new Promise(requestAnimationFrame)
    times.push(now - last)
    last = now
  }
  return times
})
// a slow one has waited for a second turn of the screen
const slow = frames.filter(time => time > 25).length
report('slow frames while they are scrolled', (slow * 100) / frames.length, 1, '%')

await stop()
await service.stop()
