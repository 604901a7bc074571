import { beforeAll, expect, it } from 'vitest'
import type { ChatMember } from './chatPage'
import { startCompany } from './company'

/** What members do in the chat with what stands in it: a list that all fill, an approval. */

const group = 'group_810001_5006'

const [, zhang, li] = await startCompany([1001, 2001], ({ control }) => {
  const extend = JSON.stringify({ extend_type: 'liveCardMessages', customData: { id: 'approval-2' } })
  const content = { content: '出差申请', extend, supply: { version: 2 } }
  control.message({ from: 2002, to: group, type: 'groupchat', content })
})
beforeAll(() => Promise.all([zhang.open('消息样例'), li.open('消息样例')]))

it('finishes an approval everywhere once somebody has answered it', async () => {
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
  await li.page.keyboard.press('Enter')
  await li.write('带一位朋友')
  await send(li)
  await Promise.all([zhang, li].map(member => member.hears('李四 带一位朋友')))
})
