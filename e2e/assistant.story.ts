import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { type Service, startService } from '#service'
import { type ChatMember, startMember } from './chatPage'

let service: Service
const members: ChatMember[] = []
beforeAll(async () => void (service = await startService()))
afterEach(async () => void (await Promise.all(members.splice(0).map(member => member.stop()))))
afterAll(() => service?.stop())

async function signIn(id: number) {
  const member = await startMember(service.url, id)
  members.push(member)
  return member
}

/** The assistant's page beside the chat: that of the installation, or already the one that the service gives out. */
async function panelOf({ page }: ChatMember) {
  const target = await page.browser().waitForTarget(found => /\/vpa(h5)?\/index\.html/.test(found.url()))
  return (await target.asPage())!
}

async function meetRobot(member: ChatMember) {
  await member.open('产品研发部')
  await member.page.locator('[aria-label=快捷指令]').click()
  await member.press('机器人')
  await member.page.locator('.shortcut-box ::-p-text(写作助手)').click()
  // a question that comes too early is not for the group
  await member.page.waitForSelector('.assistant-page')
  await member.page.keyboard.type('怎么')
  const robot = await panelOf(member)
  await robot.waitForSelector('::-p-text(写作助手 智能助手为您服务)')
  await robot.locator('#ipt:not(:disabled)').click()
  expect(await member.page.$eval('.ql-editor', editor => editor.textContent)).toBe('')
  return robot
}

it('asks a robot of the group, takes up what it suggests, and asks another one', async () => {
  const robot = await meetRobot(await signIn(1001))
  await robot.keyboard.type('怎么写更稳妥？')
  await robot.keyboard.press('Enter')
  await robot.waitForSelector('::-p-text(以上由写作助手整理)')
  await robot.locator('button ::-p-text(列出三个要点)').click()
  await robot.waitForFunction(() => document.body.innerText.split('以上由写作助手整理').length === 3)

  await robot.locator('[title=翻译助手]').click()
  await robot.waitForSelector('::-p-text(翻译助手 智能助手为您服务)')
  await robot.locator('#ipt').click()
  await robot.keyboard.type('直接回答')
  await robot.keyboard.press('Enter')
  await robot.waitForSelector('::-p-text(好的，这次不逐字回答。)')
  expect(await robot.$eval('#ipt', field => (field as HTMLTextAreaElement).value)).toBe('')
  await robot.keyboard.press('Escape')
  await until('the end of the panel', () => robot.isClosed())
})

/** The assistant by itself, in the place of a chat. */
async function homeOf({ page }: ChatMember) {
  await page.locator('.KW_IM-digest-item ::-p-text(日程小助手)').click()
  const target = await page.browser().waitForTarget(found => /app-resource.*index\.html/.test(found.url()))
  return (await target.asPage())!
}

it('opens the assistant’s own conversation from a package of the service, and goes on with it after a chat', async () => {
  const li = await signIn(2001)
  const home = await homeOf(li)
  await home.waitForSelector('::-p-text(我是Nimbo)')
  const isDark = (page: typeof home) => page.$eval('body', ({ classList }) => classList.contains('dark'))
  expect(await isDark(home)).toBe(false)
  await home.locator('button ::-p-text(今天有哪些会议？)').click()
  await home.waitForSelector('::-p-text(以上由Nimbo整理)')
  await home.locator('[aria-label=设置]').click()
  await home.locator('::-p-text(深色)').click()
  await home.locator('[aria-label=返回]').click()
  await home.waitForSelector('::-p-text(以上由Nimbo整理)', { visible: true })
  await home.locator('[aria-label=键盘输入]').click()
  await home.locator('#ipt').fill('还没问完')

  await li.open('产品研发部')
  await until('the end of the page', () => home.isClosed())
  const again = await homeOf(li)
  await again.waitForSelector('::-p-text(以上由Nimbo整理)', { visible: true })
  expect(await again.$eval('#ipt', field => (field as HTMLInputElement).value)).toBe('还没问完')
  expect(await isDark(again)).toBe(true)

  await li.page.locator('.app-summary ::-p-text(通讯录)').click()
  await until('the end of the page', () => again.isClosed())
  await li.page.locator('.app-summary ::-p-text(消息)').click()
  const last = await homeOf(li)
  await last.waitForSelector('::-p-text(以上由Nimbo整理)', { visible: true })
})

it('answers with cards: a row asks on, a button opens its page, a graph leads to the whole one', async () => {
  const wang = await signIn(2002)
  const robot = await meetRobot(wang)
  await robot.keyboard.type('列表')
  await robot.keyboard.press('Enter')
  await robot.locator('button ::-p-text(下周)').click()
  await robot.waitForSelector('::-p-text(关于“第3个”)')

  await robot.locator('#ipt').click()
  await robot.keyboard.type('会议')
  await robot.keyboard.press('Enter')
  await robot.locator('button ::-p-text(确认参加)').click()
  const page = `service=${encodeURIComponent(`${service.url}/`)}`
  await until('the page of the meeting, signed in', async () =>
    (await wang.stage.look()).opened.some(address => address.endsWith(page)),
  )

  await robot.locator('#ipt').click()
  await robot.keyboard.type('图谱')
  await robot.keyboard.press('Enter')
  await robot.locator('button ::-p-text(查看图谱)').click()
  const addressOf = async () =>
    (await wang.stage.look()).opened.find(address => address.includes('syctsearch'))
  const graph = await wang.page.browser().newPage()
  await graph.goto((await until('the page of the graph', addressOf))!)
  await graph.waitForSelector('footer ::-p-text(部门)')
  await graph.locator('[aria-label=产品研发部]').click()
  await graph.waitForSelector('.property-card ::-p-text(产品研发部)')

  await robot.locator('[aria-label=下一个]').click()
  await robot.locator('[aria-label=报销]').click()
  await until('the application', async () =>
    (await wang.stage.look()).opened.some(address => address.endsWith('apps%2Fexpenses')),
  )
})

it('hands a bill what the talk has gathered for it', async () => {
  const qian = await signIn(2005)
  const robot = await meetRobot(qian)
  await robot.keyboard.type('报销')
  await robot.keyboard.press('Enter')
  const bill = await qian.page.browser().waitForTarget(found => found.url().includes('/expensebill/'))
  await (await bill.asPage())!.waitForSelector('dd ::-p-text(b1)')
})

it('draws cards that the company gives out, and keeps what was chosen in them', async () => {
  const sun = await signIn(2004)
  const robot = await meetRobot(sun)
  const ask = async (word: string) => {
    await robot.locator('#ipt').click()
    await robot.keyboard.type(word)
    await robot.keyboard.press('Enter')
  }
  await ask('订餐')
  await robot.locator('li:first-child .fs-btn').click()
  await robot.locator('.confirm-wrapper .theme-btn').click()
  await robot.waitForSelector('li ::-p-text(已订)')
  // what is written next is for the card
  await robot.locator('button::-p-text(加备注)').click()
  await ask('少辣 <b>')
  await robot.waitForSelector('::-p-text(已备注：少辣 <b>)')

  await ask('班车')
  await robot.waitForSelector('button ::-p-text(路线图)')
  await robot.locator('[role=radio]').click()
  await robot.locator('.card > .buttons .fs-btn').click()
  await robot.locator('.confirm-wrapper .theme-btn').click()
  await robot.waitForSelector('::-p-text(已预订 18:30 的班车)')
  await ask('班车')
  await robot.waitForFunction(() => document.body.innerText.split('已预订 18:30').length === 3)

  // from the library for robots, and by the address that an answer names
  await ask('值班')
  await robot.waitForSelector('td ::-p-text(赵六 & 孙雨桐)')
  await ask('值班表')
  await robot.waitForFunction(() => document.querySelectorAll('.robot-card table').length === 2)
})

it('sums up what was said in a chat today, with the names of those who said it', async () => {
  const zhao = await signIn(2003)
  const content = '接口联调已经完成，剩下的部分依赖测试环境，周三可以交付。'.repeat(4)
  service.control.message({ from: 2001, to: 2003, content })
  await zhao.open('李四')
  await zhao.press('今日消息生成摘要')
  const summary = await panelOf(zhao)
  await summary.waitForSelector('::-p-text(位同事参与了讨论)')
  expect(await summary.$eval('body', ({ innerText }) => innerText)).toMatch(/李四\s*提到“/)
  await summary.locator('.member-box').click()
  await zhao.page.waitForSelector('button ::-p-text(发消息)')
})
