import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import type { Service } from '#service'
import type { ChatMember } from './chatPage'
import { startCompany } from './company'
import { confirmPicked, findPicker, pick } from './memberPickerPage'

const group = 'group_810001_5010'

function ask({ control }: Service) {
  const extend = JSON.stringify({ extend_type: 'liveCardMessages', customData: { id: 'approval-2' } })
  const content = { content: '出差申请', extend, supply: { version: 2 } }
  control.message({ from: 2002, to: group, type: 'groupchat', content })
}
const [service, zhang, li] = await startCompany([1001, 2001], ask, { samples: true })

it('finishes an approval everywhere once somebody has answered it', async () => {
  await Promise.all([zhang.open('消息样例'), li.open('消息样例')])
  await li.hears('待审批')
  await zhang.press('同意')
  await Promise.all([zhang, li].map(member => member.hears('已完成')))
  expect(await (await li.row('已完成')).$('.buttons')).toBeNull()
})

const send = ({ page }: ChatMember) => page.locator('[role=dialog] [type=submit]').click()

it('lets a list grow that one begins and another joins', async () => {
  await zhang.page.locator('[aria-label="接龙"]').click()
  await zhang.page.waitForSelector('[role=dialog] textarea')
  await zhang.write('周五羽毛球')
  await send(zhang)
  await li.hears('#接龙周五羽毛球')
  await li.press('参与接龙')
  // who is not in it yet begins with a row of his own
  await li.page.waitForSelector('[role=dialog] .add:focus')
  // put in without a key, as by a picker of characters
  await li.write('面条')
  expect(await li.draft()).toBe('')
  // so soon, Enter would be for what had the focus before the dialog
  await sleep(600)
  await li.page.keyboard.press('Enter')
  await li.write('带一位朋友')
  await send(li)
  await Promise.all([zhang, li].map(member => member.hears('李四 带一位朋友')))
})

const textOf = (member: ChatMember, selector: string) =>
  member.page.$eval(selector, found => (found as HTMLElement).innerText.replace(/\s+/g, ' '))

it('folds what several members repeat into one text, which others join with a click', async () => {
  await Promise.all([zhang.open('产品研发部'), li.open('产品研发部')])
  await li.send('同意方案二')
  await li.hears('同意方案二')
  const to = await li.page.evaluate(() => location.hash.split('/')[3]!)
  for (const from of [2002, 2003])
    service.control.message({ from, to, type: 'groupchat', content: '同意方案二' })
  await zhang.page.locator('.aggregate .add-one').click()
  await until('everybody in one line', async () => (await textOf(li, '.aggregate .who')).startsWith('x4'))
  expect(await textOf(zhang, '.aggregate .who')).toMatch(/^x4 三 张三/)
})

it('sends ticked messages on, one by one and as a record', async () => {
  const show = (zoomFactor: number) =>
    zhang.page.evaluate(zoom => korvane.invoke('browser.zoomFactor', null, { zoomFactor: zoom }), zoomFactor)
  await show(1.25)
  await zhang.open('李四')
  await zhang.send('第一条')
  await zhang.send('第二条')
  await until('the service to have it', async () =>
    (await (await zhang.row('第二条')).evaluate(row => row.innerText)).includes('未读'),
  )
  for (const way of ['逐条转发', '合并转发']) {
    const bubble = await (await zhang.row('第二条')).$('.bubble')
    await bubble!.click({ button: 'right' })
    await zhang.press('多选')
    const isWhole = await zhang.page.$eval('.more-opr', bar => {
      const { left, right } = bar.getBoundingClientRect()
      const places = [...bar.children].map(button => button.getBoundingClientRect())
      return places.every(place => place.left >= left && place.right <= right)
    })
    expect(isWhole).toBe(true)
    await (await zhang.row('第一条')).click()
    await zhang.press(way)
    const picker = await findPicker(zhang.page)
    await picker.type('.search', '王五')
    await pick(picker, '王五')
    await confirmPicked(zhang.page)
    await zhang.page.waitForSelector('::-p-text(已转发给 王五)')
    await zhang.page.waitForFunction(() => !document.querySelector('.more-opr'))
  }
  await show(1)
  await zhang.open('王五')
  await zhang.hears('第二条')
  const sent = (await zhang.rows()).map(row => row.split('\n').at(-1))
  expect(sent.indexOf('第一条')).toBe(sent.indexOf('第二条') - 1)
})

it('adds a robot behind a slash, and asks one that answers', async () => {
  service.control.message({ from: 2001, to: group, type: 'groupchat', content: '早' })
  await zhang.open('消息样例')
  await zhang.page.locator('[aria-label=快捷指令]').click()
  await zhang.press('机器人')
  await zhang.page.locator('.shortcut-box ::-p-text(添加 AI 机器人)').click()
  await zhang.press('添加 AI 机器人')
  await zhang.press('会议纪要')
  await zhang.press('添加机器人')
  await zhang.page.waitForSelector('::-p-text(会议纪要 添加成功)')
  await zhang.page.keyboard.press('Escape')
  await zhang.page.locator('[aria-label=快捷指令]').click()
  await zhang.press('机器人')
  await zhang.page.waitForSelector('.shortcut-box ::-p-text(会议纪要)')
  await zhang.page.keyboard.press('Escape')

  await zhang.write('@小星')
  await zhang.page.waitForSelector('.at-box .member:first-child ::-p-text(小星)')
  await zhang.page.keyboard.press('Enter')
  await zhang.send('为什么重发？')
  await zhang.hears('重连后没有去重')
})
