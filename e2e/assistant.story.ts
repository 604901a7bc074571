/*
 * Talks to the assistant in its panel beside a chat, as zhang, and on its own page in the place of
 * a chat, as li. `panelOf` and `homeOf` find these pages as separate browser targets, so a story
 * moves between the chat's page and the assistant's. Both clients and the service are shared by
 * all stories: rules added for the robot's answers have to be cleared, and panels closed, before
 * the next story starts. Several stories count the requests that reached the service, to show that
 * a question is sent once, however often its page goes and comes back.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { samplePassword } from '#service/company/seed'
import type { ChatMember } from './chatPage'
import { startCompany } from './company'
import { loginPage } from './loginPage'

const [service, zhang, li] = await startCompany([1001, 2001])

/** The assistant's page beside the chat: that of the installation, or already the one that the service gives out. */
async function panelOf({ page }: ChatMember) {
  // Matches both /vpa/index.html and /vpah5/index.html. A target that is already there is found at
  // once, otherwise the next one to appear is awaited.
  const target = await page.browser().waitForTarget(found => /\/vpa(h5)?\/index\.html/.test(found.url()))
  return (await target.asPage())!
}

/**
 * Kept apart from `meetRobot`, because a user who comes back to a robot at work finds his talk
 * there and not the greeting.
 */
async function openRobot() {
  await zhang.open('产品研发部')
  await zhang.page.locator('[aria-label=快捷指令]').click()
  await zhang.press('机器人')
  await zhang.page.locator('.shortcut-box ::-p-text(写作助手)').click()
}

async function meetRobot() {
  await openRobot()
  // a question that comes too early is not for the group
  await zhang.page.waitForSelector('.assistant-page')
  // Typed into the chat's page before the panel is ready. The check of the editor further down
  // shows that these keys did not land in the message to the group.
  await zhang.page.keyboard.type('怎么')
  const robot = await panelOf(zhang)
  await robot.waitForSelector('::-p-text(写作助手 智能助手为您服务)')
  // The field is disabled at first, so the click waits until it can take text.
  await robot.locator('#ipt:not(:disabled)').click()
  expect(await zhang.page.$eval('.ql-editor', editor => editor.textContent)).toBe('')
  return robot
}

it('asks a robot of the group, takes up what it suggests, and asks another one', async () => {
  const robot = await meetRobot()
  await robot.keyboard.type('写一个周六停电的通知')
  await robot.keyboard.press('Enter')
  await robot.waitForSelector('::-p-text(关于周六停电的通知)')
  await robot.locator('button ::-p-text(写一份工作周报)').click()
  await robot.waitForSelector('::-p-text(下周计划)')

  await robot.locator('[title=术语助手]').click()
  await robot.waitForSelector('::-p-text(术语助手 智能助手为您服务)')
  await robot.locator('#ipt').click()
  await robot.keyboard.type('直接回答')
  await robot.keyboard.press('Enter')
  await robot.waitForSelector('::-p-text(好的，这次不逐字回答。)')
  expect(await robot.$eval('#ipt', field => (field as HTMLTextAreaElement).value)).toBe('')
  // in a small window the hint beside the field makes room
  await robot.$eval('.bar', bar => void ((bar as HTMLElement).style.width = '212px'))
  // With the bar squeezed to 212 pixels, the field must still keep more than 100 of them.
  expect(await robot.$eval('#ipt', field => field.clientWidth)).toBeGreaterThan(100)
  await leave(robot)
})

/** The talk ends with its panel, which may be gone before the key is let go. */
async function leave(panel: Page) {
  void panel.keyboard.press('Escape').catch(() => {})
  await until('the end of the panel', () => panel.isClosed())
}

/** The assistant by itself, in the place of a chat. */
async function homeOf({ page }: ChatMember) {
  await page.locator('.KW_IM-digest-item ::-p-text(Nimbo)').click()
  // A pattern of its own, since this page comes from another address than the panel's.
  const target = await page.browser().waitForTarget(found => /app-resource.*index\.html/.test(found.url()))
  return (await target.asPage())!
}

it('opens the assistant’s own conversation from a package of the service, and goes on with it after a chat', async () => {
  const home = await homeOf(li)
  await home.waitForSelector('::-p-text(我是Nimbo)')
  const isDark = (page: typeof home) => page.$eval('body', ({ classList }) => classList.contains('dark'))
  expect(await isDark(home)).toBe(false)
  await home.locator('button ::-p-text(今天有哪些会议？)').click()
  await home.waitForSelector('::-p-text(2.0 版本评审)')
  await home.locator('[aria-label=设置]').click()
  await home.locator('::-p-text(深色)').click()
  await home.locator('[aria-label=返回]').click()
  // Asks for visibility, because the talk could be in the document and still be hidden behind the
  // settings.
  await home.waitForSelector('::-p-text(2.0 版本评审)', { visible: true })
  await home.locator('[aria-label=键盘输入]').click()
  // what he has asked before, he may want to ask again
  await home.locator('#ipt').fill('今天有哪些会议？')

  await li.open('产品研发部')
  // Opening a chat closes the assistant's page, so all that `again` shows below, the talk, the
  // unsent text and the dark colours, has been restored into a new page.
  await until('the end of the page', () => home.isClosed())
  const again = await homeOf(li)
  await again.waitForSelector('::-p-text(2.0 版本评审)', { visible: true })
  expect(await again.$eval('#ipt', field => (field as HTMLInputElement).value)).toBe('今天有哪些会议？')
  expect(await isDark(again)).toBe(true)

  await li.page.locator('.app-summary ::-p-text(通讯录)').click()
  // Going to another section closes the page just as opening a chat does; the talk has to survive
  // this way out too.
  await until('the end of the page', () => again.isClosed())
  await li.page.locator('.app-summary ::-p-text(消息)').click()
  const last = await homeOf(li)
  await last.waitForSelector('::-p-text(2.0 版本评审)', { visible: true })

  await last.locator('[aria-label=结束会话]').click()
  // Three clicks select the text that was restored into the field, so that typing replaces it
  // instead of adding to it.
  await last.locator('#ipt').click({ count: 3 })
  await last.keyboard.type('列表')
  await last.keyboard.press('Enter')
  await last.waitForSelector('button ::-p-text(下周)')
  await li.open('产品研发部')
  // The answer is left and reopened before its button is pressed: a restored button must still
  // work, not just be drawn.
  const answered = await homeOf(li)
  await answered.locator('button ::-p-text(下周)').click()
  await answered.waitForSelector('::-p-text(下周有)')
})

const robotChat = '/ombra-aip-vpa/apiregister/apppro/v2/robot/chat'
/**
 * Looks for the question as a part of the request's body. A text that another question contains
 * would be counted with it, so the counted questions differ from each other.
 */
const timesAsked = (question: string) =>
  service.control.requests().filter(({ path, body }) => path === robotChat && body.includes(question)).length

async function ask(page: Page, question: string) {
  await page.locator('#ipt').click()
  await page.keyboard.type(question)
  await page.keyboard.press('Enter')
  // Returns when the request has reached the service, not when it is answered, so the caller can
  // leave the page while the answer is pending. As the count must be exactly 1, a question can be
  // put this way only once per service.
  await expect.poll(() => timesAsked(question)).toBe(1)
}

it('asks once, while the user looks elsewhere, and has the answer there when he returns', async () => {
  const { page, open } = li
  // The executor of a promise runs at once, so `answer` is the real release by the time the rule
  // is added. Until it is called, the service holds the request back.
  let answer = () => {}
  service.control.addRule({ path: robotChat, held: new Promise(done => void (answer = done)) })
  const home = await homeOf(li)
  await ask(home, '帮我请明天的假')
  await open('产品研发部')
  await page.locator('.app-summary ::-p-text(通讯录)').click()
  await page.locator('.app-summary ::-p-text(消息)').click()
  // its page lives on
  expect(await homeOf(li)).toBe(home)
  await open('产品研发部')
  // Released while the user is in another chat. The page was kept for the pending request, which
  // is why its end is awaited only after this.
  answer()
  await until('the end of the page', () => home.isClosed())
  // Six million characters of picture data, with a short text after them by which the answer is
  // recognised.
  const photograph = `<img src="data:image/png;base64,${'A'.repeat(6_000_000)}">`
  const responses = [{ data: { modelID: 1, text: `${photograph}照片在此` } }]
  service.control.addRule({ path: robotChat, body: { code: '200', data: { responses } } })
  const again = await homeOf(li)
  await again.waitForSelector('::-p-text(帮我请明天的假)')
  // The first question was answered while nobody looked, so no apology for a failed answer may
  // stand there.
  expect(await again.$eval('body', ({ innerText }) => innerText)).not.toContain('抱歉')

  // an answer that the page's storage has no room for
  await ask(again, '给我看照片')
  await again.waitForSelector('::-p-text(照片在此)')
  await open('产品研发部')
  // The page ends and the next one has to show the answer all the same, although it was too large
  // to be stored.
  await until('the end of the page', () => again.isClosed())
  const last = await homeOf(li)
  await last.waitForSelector('::-p-text(照片在此)')

  // A minute's delay keeps this request open while the user signs out, so its answer is cut off.
  service.control.addRule({ path: robotChat, delay: 60_000 })
  await ask(last, '帮我订车')
  await page.locator('.nav-user-avatar').click()
  await page.locator('.user-card .row ::-p-text(退出登录)').click()
  const login = loginPage(page)
  await login.opens('/login')
  await until('the end of the page', () => last.isClosed())
  // The keys go to whatever has the focus, so the password field must have it before anything is
  // typed.
  await page.waitForSelector('input[type=password]:focus')
  await page.keyboard.type(samplePassword)
  await page.keyboard.press('Enter')
  await login.agree()
  await login.opens('/main/im')
  await (await homeOf(li)).waitForSelector('::-p-text(抱歉，生成时发生错误)')
  // Neither reopening the page nor signing in again may repeat a question: the interrupted one
  // ends in an error instead of a second request.
  expect(['帮我请明天的假', '给我看照片', '帮我订车'].map(timesAsked)).toEqual([1, 1, 1])
  // The service outlives the story, and a rule left behind would also answer the robots of the
  // next ones.
  service.control.clearRules()
})

it('keeps the answer of a group’s robot that was left at work, until its user has come back to it', async () => {
  const { page, open } = zhang
  let answer = () => {}
  const robot = await meetRobot()
  service.control.addRule({ path: robotChat, held: new Promise(done => void (answer = done)) })
  await ask(robot, '写一个周日停电的通知')
  // Leaves twice, first for another chat and then for another section, before the answer is let
  // through.
  await open('李四')
  await page.locator('.app-summary ::-p-text(日程)').click()
  answer()
  await page.locator('.app-summary ::-p-text(消息)').click()
  await openRobot()
  // `robot` is still the page from before, so this passes only if the panel was kept alive and is
  // shown again, not replaced by a new one.
  await robot.waitForSelector('::-p-text(关于周日停电的通知)', { visible: true })
  expect(timesAsked('写一个周日停电的通知')).toBe(1)
  service.control.clearRules()
  await leave(robot)
})

it('answers with cards: a row asks on, a button opens its page, a graph leads to the whole one', async () => {
  const robot = await meetRobot()
  await robot.keyboard.type('列表')
  await robot.keyboard.press('Enter')
  await robot.locator('button ::-p-text(下周)').click()
  await robot.waitForSelector('::-p-text(下周有)')

  await robot.locator('#ipt').click()
  await robot.keyboard.type('会议')
  await robot.keyboard.press('Enter')
  await robot.locator('button ::-p-text(查看日程)').click()
  // The address that is opened ends with the page's path as an encoded parameter, so the search is
  // for %2Fschedule%2Findex.html.
  const page = encodeURIComponent('/schedule/index.html')
  await until('the page of the meeting, signed in', async () =>
    (await zhang.stage.look()).opened.some(address => address.endsWith(page)),
  )

  await robot.locator('#ipt').click()
  await robot.keyboard.type('图谱')
  await robot.keyboard.press('Enter')
  await robot.locator('button ::-p-text(查看图谱)').click()
  // Gives undefined until the address has been opened, which keeps `until` asking.
  const addressOf = async () =>
    (await zhang.stage.look()).opened.find(address => address.includes('syctsearch'))
  // The stage only notes which addresses were opened. To see the graph itself, the story loads the
  // noted address in a tab of its own and closes it at the end.
  const graph = await zhang.page.browser().newPage()
  await graph.goto((await until('the page of the graph', addressOf))!)
  await graph.waitForSelector('footer ::-p-text(部门)')
  await graph.locator('[aria-label=产品研发部]').click()
  await graph.waitForSelector('.property-card ::-p-text(产品研发部)')

  await robot.locator('[aria-label=下一个]').click()
  await robot.locator('[aria-label=报销]').click()
  await until('the application', async () =>
    (await zhang.stage.look()).opened.some(address => address.endsWith('apps%2Fexpenses')),
  )
  await graph.close()
  await leave(robot)
})

it('asks for the row that was meant, though the answers have moved under the hand', async () => {
  const robot = await meetRobot()
  // The mouse of puppeteer does not let its caller set the time of an event. The protocol does,
  // and here the time decides which row was meant.
  const session = await robot.createCDPSession()
  await robot.keyboard.type('列表')
  await robot.keyboard.press('Enter')
  const row = await robot.waitForSelector('button ::-p-text(下周)')
  // what comes sooner after his last key, the user has moved himself
  await pause(1000)
  // Measured before the answers move: the press is aimed at the place where the user saw the row.
  const { x, y, height } = (await row!.boundingBox())!
  // Pushes everything down by a paragraph of 40 pixels and takes the page's clock at that same
  // moment, as the reference for the press.
  const time = await robot.evaluate(() => {
    document.querySelector('[role=log]')!.insertAdjacentHTML('afterbegin', '<p style="height: 40px">')
    return Date.now()
  })
  // The row's top now lies below the point that will be pressed, so the row is no longer under the
  // pointer. Without this the story would prove nothing.
  expect((await row!.boundingBox())!.y).toBeGreaterThan(y + height / 2)
  // on a busy machine the events come later than they tell
  const press = {
    x: x + 9,
    y: y + height / 2,
    button: 'left',
    clickCount: 1,
    timestamp: time / 1000 + 0.2,
  } as const
  // The protocol counts in seconds and `Date.now()` in milliseconds, hence the division. With 0.2
  // added, the press is dated 200 ms after the shift, however late it arrives.
  await session.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press })
  await session.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press })
  await robot.waitForSelector('::-p-text(下周有)')
  await leave(robot)
})

it('hands a bill what the talk has gathered for it', async () => {
  const robot = await meetRobot()
  await robot.keyboard.type('报销')
  await robot.keyboard.press('Enter')
  // The bill opens as a page of its own, and b1 must have travelled there from the talk.
  const bill = await zhang.page.browser().waitForTarget(found => found.url().includes('/expensebill/'))
  await (await bill.asPage())!.waitForSelector('dd ::-p-text(b1)')
  await leave(robot)
})

it('draws cards that the company gives out, and keeps what was chosen in them', async () => {
  const robot = await meetRobot()
  // Takes the place of the outer `ask` within this story. It does not count requests, so the same
  // word can be sent twice, as 班车 and its chosen state require.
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
  // The brackets must come back as text. Read as markup, the tag would vanish from the text and
  // the next check would not find it.
  await ask('少辣 <b>')
  await robot.waitForSelector('::-p-text(已备注：少辣 <b>)')

  await ask('班车')
  await robot.waitForSelector('button ::-p-text(路线图)')
  await robot.locator('[role=radio]').click()
  await robot.locator('.card > .buttons .fs-btn').click()
  await robot.locator('.confirm-wrapper .theme-btn').click()
  await robot.waitForSelector('::-p-text(已预订 18:30 的班车)')
  await ask('班车')
  // Splitting gives one piece more than there are occurrences: three pieces mean that the booking
  // is shown twice, on the card where it was made and on the one just asked for.
  await robot.waitForFunction(() => document.body.innerText.split('已预订 18:30').length === 3)

  // from the library for robots, and by the address that an answer names
  await ask('值班')
  await robot.waitForSelector('td ::-p-text(赵六 & 孙雨桐)')
  await ask('值班表')
  // One table from each of the two questions, so the first must still be there when the second is
  // drawn.
  await robot.waitForFunction(() => document.querySelectorAll('.robot-card table').length === 2)
  await leave(robot)
})

it('sums up what was said in a chat today, with the names of those who said it', async () => {
  const content = '接口联调已经完成，剩下的部分依赖测试环境，周三可以交付。'.repeat(4)
  service.control.message({ from: 2001, to: 1001, content })
  await zhang.open('李四')
  await zhang.press('今日消息生成摘要')
  const summary = await panelOf(zhang)
  await summary.waitForSelector('::-p-text(位同事参与了讨论)')
  // The name and the text are separate elements, so white space may stand between them in what the
  // page reads out.
  expect(await summary.$eval('body', ({ innerText }) => innerText)).toMatch(/李四\s*：接口联调已经完成/)
  await summary.locator('.member-box').click()
  // The click happens in the panel, but the card with this button opens in the chat's page, so the
  // wait is on the other page.
  await zhang.page.waitForSelector('button ::-p-text(发消息)')
})

it('sums up a list, shows at once what else is asked, and has it all again after Escape', async () => {
  const content = '预算表还差两个部门的数字，周四之前补齐，周五上午一起过一遍。'.repeat(4)
  service.control.message({ from: 1001, to: 2001, content })
  await li.page.locator('.strip .tab ::-p-text(单聊)').click()
  await li.page.locator('.filtered .summary ::-p-text(生成摘要)').click()
  // The panel is looked up anew on each try, and a page that goes away while being read counts as
  // empty text, so the next try meets its successor. The button to generate again must be there as
  // well as the text.
  await until('the summary', async () => {
    // the page may give way to a newer one
    const text = await (await panelOf(li)).evaluate(() => document.body.innerText).catch(() => '')
    return /张三\s*：预算表还差两个部门/.test(text) && text.includes('重新生成')
  })
  // Taken only now, when the summary stands, so that the handle does not belong to a page about to
  // be replaced.
  const panel = await panelOf(li)
  const path = '/sysadmin/rest/user/drumlet/zeq/2001/msghistory/batch/chat/today'
  // Two seconds of delay leave time to see the notice of work in progress, which must appear
  // before the answer does.
  service.control.addRule({ path, delay: 2000 })
  await panel.locator('button ::-p-text(今日消息生成摘要)').click()
  await panel.waitForSelector('::-p-text(正在为您进行摘要汇总)')
  await panel.waitForSelector('::-p-text(您确定要全部生成吗)')
  // Pressed in the chat's page, not in the panel: the key has to close the panel from there too.
  await li.page.keyboard.press('Escape')
  await until('the end of the panel', () => panel.isClosed())
  await li.page.locator('.filtered .summary ::-p-text(生成摘要)').click()
  await (await panelOf(li)).waitForSelector('::-p-text(预算表还差两个部门)')
})
