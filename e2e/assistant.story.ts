import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Service, startService } from '#service'
import { startMember } from './chatPage'

let service: Service
beforeAll(async () => void (service = await startService()))
afterAll(() => service.stop())

it('asks a robot of the group, takes up what it suggests, and asks another one', async () => {
  const zhang = await startMember(service.url, 1001)
  await zhang.open('产品研发部')
  await zhang.page.click('[aria-label=快捷指令]')
  await zhang.press('机器人')
  await (await zhang.page.waitForSelector('.shortcut-box ::-p-text(写作助手)'))!.click()

  const target = await zhang.page.browser().waitForTarget(found => found.url().includes('/vpa/index.html'))
  const robot = (await target.asPage())!
  await robot.waitForSelector('::-p-text(写作助手 智能助手为您服务)')
  await (await robot.waitForSelector('#ipt:not(:disabled)'))!.click()
  await robot.keyboard.type('怎么写更稳妥？')
  await robot.keyboard.press('Enter')
  await robot.waitForSelector('::-p-text(以上由写作助手整理)')
  await (await robot.waitForSelector('button ::-p-text(列出三个要点)'))!.click()
  await robot.waitForFunction(() => document.body.innerText.split('以上由写作助手整理').length === 3)

  await robot.click('[title=翻译助手]')
  await robot.waitForSelector('::-p-text(翻译助手 智能助手为您服务)')
  await robot.click('#ipt')
  await robot.keyboard.type('直接回答')
  await robot.keyboard.press('Enter')
  await robot.waitForSelector('::-p-text(好的，这次不逐字回答。)')
  expect(await robot.$eval('#ipt', field => (field as HTMLTextAreaElement).value)).toBe('')
})

it('opens the assistant’s own conversation from a package of the service', async () => {
  const li = await startMember(service.url, 2001)
  await (await li.page.waitForSelector('.KW_IM-digest-item ::-p-text(日程小助手)'))!.click()
  const target = await li.page.browser().waitForTarget(found => /app-resource.*index\.html/.test(found.url()))
  const home = (await target.asPage())!
  await home.waitForSelector('::-p-text(我是Nimbo)')
  await (await home.waitForSelector('button ::-p-text(今天有哪些会议？)'))!.click()
  await home.waitForSelector('::-p-text(以上由Nimbo整理)')
  await home.click('[aria-label=设置]')
  await (await home.waitForSelector('::-p-text(浅色)'))!.click()
  await home.click('[aria-label=返回]')
  await home.waitForSelector('::-p-text(以上由Nimbo整理)', { visible: true })
  expect(await home.$eval('body', ({ classList }) => classList.contains('light'))).toBe(true)
})
