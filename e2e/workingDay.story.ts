/*
 * Plays one working day with two chat clients, those of zhang and li, against a service started
 * for the run and on a screen session of its own. The stories share these clients and run in
 * order, each going on from what the last one left: li's client is switched to English in the
 * first, so later selectors use English labels for li and Chinese ones for zhang. Pages are driven
 * through puppeteer; only the screenshot story sends its input to the display itself. The last
 * story looks for a sentence that the screenshot story sent.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { KeyInput } from 'puppeteer-core'
import { afterAll, beforeAll, it } from 'vitest'
import { until } from '#common/testing/until'
import { startSession, type TestSession } from '#runtime/testing/session'
import { type Service, startService } from '#service'
import { samplePassword } from '#service/company/seed'
import { type ChatMember, startMember } from './chatPage'
import { loginPage } from './loginPage'
import { findPicker } from './memberPickerPage'

let service: Service
let screen: TestSession
/** At a desk with a screen. */
let zhang: ChatMember
/** Reads English. */
let li: ChatMember
/**
 * Made while the module loads, so it exists for the clean-up even when the setup fails halfway.
 */
const folder = mkdtempSync(join(tmpdir(), 'working-day-'))
/** In the user's own folder. */
let installer = ''

beforeAll(async () => {
  service = await startService()
  const { control } = service
  // Runs before either client starts, so all this is waiting when they first connect. Later
  // stories count on the number: the unread label, the selection "(20/500)" and the to-do count
  // that falls by 20.
  for (let at = 1; at <= 20; at++) {
    control.message({ from: 2001, to: 1001, content: `昨晚的进展 ${at}` })
    control.workItem({
      starter: '2003',
      handler: '1001',
      category: 'sales',
      title: `采购申请 ${at}`,
      content: '',
    })
  }
  screen = await startSession()
  ;[zhang, li] = await Promise.all([
    startMember(service.url, 1001, { screen }),
    startMember(service.url, 2001),
  ])
  writeFileSync(join(li.profile, 'publisher.json'), JSON.stringify(service.publisher))
}, 120_000)
afterAll(async () => {
  // The clients stop before the screen and the service that they use. The optional calls matter
  // when the setup failed before these variables were set.
  await Promise.all([zhang?.stop(), li?.stop()])
  await screen?.stop()
  await service?.stop()
  // The installer's path stays empty unless the last story got as far as the update, and an empty
  // path is skipped.
  for (const left of [folder, installer]) if (left) rmSync(left, { recursive: true, force: true })
})

async function press({ page }: Pick<ChatMember, 'page'>, ...keys: KeyInput[]) {
  // One key at a time: an earlier key may move the focus that the next one needs.
  for (const key of keys) await page.keyboard.press(key)
}
/**
 * The locator waits until the element can be clicked, so callers need no wait of their own before
 * it.
 */
const click = ({ page }: Pick<ChatMember, 'page'>, selector: string) => page.locator(selector).click()
const sees = ({ page }: Pick<ChatMember, 'page'>, text: string) => page.waitForSelector(`::-p-text(${text})`)

/** An entry of the card behind the own picture. */
async function chooseFromCard(member: ChatMember, entry: string) {
  await click(member, '.nav-user-avatar')
  await click(member, `.user-card .row ::-p-text(${entry})`)
}
/** A setting, by the keyboard: so many options further. */
async function change(member: ChatMember, setting: string, key: 'ArrowDown' | 'ArrowUp', times: number) {
  // The label is matched in the language that the client shows at that moment, so a setting has
  // another name after the language was changed.
  const select = `.el-select:has(input[aria-label="${setting}"])`
  // what holds is known: the service offers the languages
  await member.page.waitForSelector(`${select} .el-select__placeholder:not(.is-transparent)`)
  await member.page.focus(`${select} input`)
  await press(member, 'Enter')
  // the keys go on from the option that holds
  await member.page.waitForSelector('.el-select__popper[aria-hidden="false"] .is-hovering')
  // With 'ArrowDown' and 2 this presses ArrowDown, ArrowDown, Enter: the choice is relative to the
  // current option, not to the top of the list.
  await press(member, ...Array<KeyInput>(times).fill(key), 'Enter')
  // the next Escape is for the dialog
  await member.page.waitForFunction(() => !document.querySelector('.el-select__popper[aria-hidden="false"]'))
}

it('begins with the own language, and with what came overnight', async () => {
  await chooseFromCard(li, '设置')
  await change(li, '语言', 'ArrowDown', 2)
  await sees(li, 'Open Links With')
  await change(li, 'Open Links With', 'ArrowUp', 1)
  await sees(li, 'Built-in Browser')
  await press(li, 'Escape')
  await li.page.waitForSelector('.settings', { hidden: true })

  await zhang.open('李四')
  // Twenty of these come from the loop in the setup, so a change there changes this label.
  await zhang.press('22条新消息')
  await zhang.hears('昨晚的进展 1')
  await zhang.send('早！都看完了')
  await li.open('张三')
  await li.hears('早！都看完了')
  await li.send('Morning! May I have the quote?')
})

it('brings files and folders to the other side, though the line fails', async () => {
  mkdirSync(join(folder, '资料'))
  writeFileSync(join(folder, '资料', '方案.txt'), '三页')
  writeFileSync(join(folder, '报价 & 终稿.csv'), '12800')
  // Must stand before the file is dropped: the refused upload is what brings up the resend button
  // clicked below.
  service.control.addRule({ path: '/ombra-apcom-file/rest/pc/file/createFileUploadTask', status: 503 })
  await zhang.dropFile(join(folder, '报价 & 终稿.csv'))
  await click(zhang, '[aria-label=重新发送]')
  service.control.drop(1001)
  await zhang.dropFile(join(folder, '资料'))
  await li.hears('资料.zip')
  const saved = join(folder, 'saved.csv')
  await li.stage.answer(saved)
  await li.usesFile('Save As', '终稿.csv')
  await until('the saved file', () => {
    // Reading throws as long as the file does not exist, and a half-written file differs from the
    // text. Both count as "not yet", so the wait goes on.
    try {
      return readFileSync(saved, 'utf8') === '12800'
    } catch {
      return false
    }
  })
})

const searchFor = async (member: ChatMember, text: string) => {
  await member.page.keyboard.down('Control')
  await press(member, 'f')
  // Released before the text is typed, or its letters would arrive as shortcuts.
  await member.page.keyboard.up('Control')
  await member.page.waitForSelector('.fs-search-bar input:focus')
  await member.write(text)
  await member.page.waitForSelector('.result-item.selected')
  await press(member, 'Enter')
}

it('finds a colleague and last week’s sentence, and makes a group, by the keyboard', async () => {
  await searchFor(zhang, '许静雯')
  await zhang.page.waitForSelector('.chat-pane header ::-p-text(许静雯)')
  await searchFor(zhang, '预期就是这样')
  await zhang.hears('预期就是这样')

  await (await zhang.page.$('[aria-label="快捷发起"]'))!.focus()
  await press(zhang, 'Enter')
  await zhang.page.waitForSelector('.quick-launch')
  await press(zhang, 'ArrowDown', 'Enter')
  await zhang.page.waitForSelector('.new-group input:focus')
  await zhang.write('年终 & 发布')
  await click(zhang, '.new-group [aria-label="选择成员"]')
  const picker = await findPicker(zhang.page)
  for (const name of ['李四', '王五']) {
    await picker.type('.search', name)
    await picker.keyboard.press('Enter')
    // The next name is typed only when this one stands among the chosen.
    await picker.waitForSelector(`.chosen .name ::-p-text(${name})`)
  }
  await click({ page: picker }, 'button ::-p-text(确定)')
  await zhang.page.waitForSelector('.new-group ::-p-text(王五)')
  await click(zhang, '.new-group .foot .theme-btn')
  await zhang.page.waitForSelector('.chat-pane header ::-p-text(年终 & 发布)')
  await zhang.send('材料都放这里')
  await li.open('年终 & 发布')
  await li.hears('材料都放这里')
})

const todoCount = () => zhang.page.$eval('.todo_digest .count', count => count.textContent)

it('approves twenty to-dos at once', async () => {
  const before = Number(await todoCount())
  await click(zhang, '.todo_digest')
  await sees(zhang, '采购申请 20')
  await zhang.press('批量')
  await click(zhang, '.batch .all')
  await sees(zhang, '(20/500)')
  await zhang.press('同意')
  // Enter goes to whatever has the focus, so the button must have it first.
  await zhang.page.waitForSelector('.confirm-wrapper button:focus')
  await press(zhang, 'Enter')
  await zhang.page.waitForSelector('.todo-approve-dialog textarea:focus')
  await zhang.write('同意')
  await press(zhang, 'Tab', 'Tab', 'Enter')
  await sees(zhang, '审批结果已全部执行完毕')
  await press(zhang, 'Enter')
  // Compared with the count from before, so other to-dos do not matter: 23 would have to become 3.
  await until('the count without them', async () => Number(await todoCount()) === before - 20)
})

it('sends a part of the screen with an arrow on it', async () => {
  const play = (...steps: string[]) =>
    execFileSync('xdotool', steps, { env: { ...process.env, DISPLAY: screen.display } })
  const drag = (...[x, y, toX, toY]: [number, number, number, number]) => {
    const move = (...place: number[]) => ['mousemove', '--sync', ...place.map(String)]
    // The pointer goes by a point halfway across, so the drag is a movement and not one jump. For
    // 300, 200 to 700, 500 it passes 500, 200.
    play(...move(x, y), 'mousedown', '1', ...move((x + toX) / 2, y), ...move(toX, toY), 'mouseup', '1')
  }
  await zhang.open('李四')
  await li.open('张三')
  play('key', 'ctrl+alt+a')
  const capture = await zhang.window('screen-shot.html')
  await capture.waitForFunction(() => document.querySelector('#baseImg') && document.hasFocus())
  // Selects 400 by 300 pixels, the 4 to 3 that li's picture is checked for below. The arrow drawn
  // next stays inside this area.
  drag(300, 200, 700, 500)
  await click({ page: capture }, '[aria-label="箭头"]')
  drag(400, 300, 600, 400)
  await click({ page: capture }, '[aria-label="完成"]')
  await zhang.page.waitForSelector('.ql-editor img')
  await zhang.send('看这一行')
  await li.hears('看这一行')
  // Compares the shape and not the size, so a scaled picture such as 800 by 600 passes, too. A
  // picture that has not loaded gives 0 / 0, which is NaN and never below the limit, so the wait
  // goes on.
  await li.page.waitForFunction(() =>
    [...document.querySelectorAll<HTMLImageElement>('.KW_IM-message-item img')].some(
      ({ naturalWidth: width, naturalHeight: height }) => Math.abs(width / height - 4 / 3) < 0.02,
    ),
  )
})

it('works with applications in tabs, and asks an agent', async () => {
  await click(li, '.main-menu [aria-label="Apps"]')
  for (const name of ['Attendance', 'Approvals']) {
    await click(li, `.common-applications .app-tile ::-p-text(${name})`)
    const tabs = await li.window('browser.html')
    await tabs.waitForSelector(`::-p-text(${name})`)
  }
  await click(li, '.main-menu [aria-label="Agent"]')
  await click(li, '.agent ::-p-text(小星助理)')
  const agent = await li.window('/app-resource/secretary/')
  await agent.waitForSelector('textarea:focus')
  await agent.keyboard.type('怎么报销？')
  await agent.keyboard.press('Enter')
  await agent.waitForSelector('::-p-text(报销流程)')
})

it('meets', async () => {
  await click(zhang, '[aria-label="视频会议"]')
  await zhang.press('发起会议')
  await click(li, '.meeting-call [aria-label="Answer"]')
  const room = await zhang.window('meeting-sdk/seats')
  // Seeing the other name in the room shows that the answered call has led there, before zhang
  // leaves.
  await room.waitForSelector('li ::-p-text(李四)')
  await click({ page: room }, '.leave')
})

it('works for another company, brings the client up to date, and comes back the next morning', async () => {
  await chooseFromCard(zhang, '当前企业')
  await click(zhang, '.space-list ::-p-text(蓝海创新)')
  // the card goes with the choice, and names the other company the next time
  await zhang.page.waitForSelector('.user-card', { hidden: true })
  await click(zhang, '.nav-user-avatar')
  await zhang.page.waitForSelector('.user-card .tenant ::-p-text(蓝海创新)')
  await press(zhang, 'Escape')
  await zhang.page.waitForSelector('.user-card', { hidden: true })

  service.control.publish({ version: '9.0.0' })
  await chooseFromCard(li, 'Settings')
  await li.press('Check Updates')
  await click(li, '.settings button ::-p-text(Install and Restart)')
  // Kept in the outer variable so that the clean-up removes the file. While no .deb was opened,
  // find gives undefined and the wait goes on.
  installer = await until('the installer', async () =>
    (await li.stage.look()).opened.find(path => path.endsWith('.deb')),
  )

  await chooseFromCard(zhang, '退出登录')
  const login = loginPage(zhang.page)
  await login.opens('/login')
  // the name is known: only the password is missing
  await zhang.page.waitForSelector('input[type=password]:focus')
  await zhang.page.keyboard.type(samplePassword)
  await press(zhang, 'Enter')
  await login.agree()
  await login.opens('/main/im')
  await zhang.open('李四')
  await zhang.hears('看这一行')
})
