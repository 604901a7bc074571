import { expect, it } from 'vitest'
import { join } from 'node:path'
import type { ElementHandle } from 'puppeteer-core'
import type { ChatMember } from './chatPage'
import { startCompany } from './company'
import { findPicker, pick } from './memberPickerPage'

const [service, zhang, li] = await startCompany([1001, 2001])

const panel = '.settings'
const sees = ({ page }: ChatMember, text: string) => page.waitForSelector(`${panel} ::-p-text(${text})`)
const click = async ({ page }: ChatMember, selector: string) =>
  (await page.waitForSelector(selector))!.evaluate(element => (element as HTMLElement).click())
/** What the grid says of the members: their tags and names. */
const members = ({ page }: ChatMember) =>
  page.$$eval(`${panel} .cells:first-of-type .cell`, cells =>
    cells.map(cell =>
      [...cell.querySelectorAll<HTMLElement>('.tag, .name')].map(({ innerText }) => innerText).join(' '),
    ),
  )
const grid = (member: ChatMember) => expect.poll(async () => (await members(member)).join(', '))

async function openSettings(member: ChatMember, group: string) {
  await member.open(group)
  // the panel of the chat before is still on its way out
  await member.page.waitForSelector(panel, { hidden: true })
  await click(member, '.chat-pane header [aria-label="设置"]')
  await sees(member, '查看全部成员')
}

/** A button in the row of somebody in the list of all members. */
async function does({ page }: ChatMember, action: string, name: string) {
  const row = await page.waitForSelector(
    `.panel-page .member:has([title="${name}"]) [aria-label="${action}"]`,
  )
  await row!.evaluate(element => (element as HTMLElement).click())
}

/** A line that leads further. */
const opens = ({ page }: ChatMember, label: string) =>
  page.waitForFunction(
    text => {
      const rows = [...document.querySelectorAll<HTMLElement>('.settings .row')]
      const row = rows.find(found => found.querySelector('.label')?.textContent === text)
      row?.click()
      return Boolean(row)
    },
    {},
    label,
  )

it('runs a group, and shows every change to the others at once', async () => {
  await openSettings(zhang, '2.0 版本发布')
  await openSettings(li, '2.0 版本发布')

  await click(zhang, '[aria-label="编辑 群名称"]')
  await zhang.page.keyboard.type(' <三> & 四')
  await zhang.page.keyboard.press('Enter')
  await sees(li, '2.0 版本发布 <三> & 四')

  await click(zhang, `${panel} .all`)
  await does(zhang, '设为群管理员', '李四')
  await grid(li).toMatch(/群主 张三, 管理员 李四/)
  await does(zhang, '移除群成员', '王五')
  await grid(li).not.toContain('王五')
  await click(zhang, '.panel-page [aria-label="关闭"]')

  await opens(zhang, '群管理')
  await opens(zhang, '设置群内禁言')
  await click(zhang, '.panel-page .count .fs-btn')
  await click(zhang, '[role="dialog"] [role="checkbox"]')
  await click(zhang, '[role="dialog"] .panel-footer .theme-btn')
  await sees(zhang, '已禁言：1人')
  await li.page.waitForSelector('.chat-pane .notice ::-p-text(禁言中)')
  await click(zhang, '.panel-page [aria-label="移除"]')
  await sees(zhang, '已禁言：0人')
  await click(zhang, '.panel-page [aria-label="关闭"]')

  await click(zhang, `${panel} .ends button`)
  await zhang.page.locator('[role="dialog"] [role="radio"] ::-p-text(李四)').click()
  await click(zhang, '[role="dialog"] .panel-footer .theme-btn')
  await sees(zhang, '退出群组')
  await sees(li, '解散群组')
  await grid(li).toMatch(/^群主 李四, 张三/)

  await click(zhang, `${panel} .ends button`)
  await click(zhang, '.confirm-wrapper .theme-btn')
  await grid(li).not.toContain('张三')
  const header = () => li.page.$eval('.chat-pane header', found => (found as HTMLElement).innerText)
  await expect.poll(header).toContain('(7)')
  await zhang.page.waitForSelector(panel, { hidden: true })
})

it('tells a group about itself: who has come, what it is for, and what everybody should know', async () => {
  const to = 'group_810001_5007'
  service.control.message({ from: 2002, to, type: 'groupchat', content: '早' })
  await openSettings(zhang, '体验改进小组')
  await openSettings(li, '体验改进小组')

  const add = () => click(li, `${panel} .cells [aria-label="添加"]`)
  service.control.addRule({ path: '/sorrel-ec-link/group/pc/addMembers', status: 503 })
  await add()
  const picker = await findPicker(li.page)
  await picker.type('.search', '冯晓晨')
  await pick(picker, '冯晓晨')
  await picker.locator('button ::-p-text(确定)').click()
  await li.page.waitForSelector('::-p-text(服务不可用)')
  await add()
  await (await findPicker(li.page)).locator('button ::-p-text(确定)').click()
  await grid(zhang).toContain('冯晓晨')

  await click(li, '[aria-label="编辑 群简介"]')
  await li.page.keyboard.type('让每天用的东西顺手 & 好看')
  await li.page.keyboard.press('Enter')
  await sees(zhang, '让每天用的东西顺手 & 好看')
  const photo = (await li.page.$(`${panel} input[type=file]`)) as ElementHandle<HTMLInputElement>
  await photo.uploadFile(join(process.cwd(), 'assets/app_imgs/icon.png'))
  await zhang.page.waitForSelector(`${panel} .group-header .photo img`)

  await click(zhang, '[aria-label="编辑 我在本群的昵称"]')
  await zhang.page.keyboard.type('三哥')
  await zhang.page.keyboard.press('Enter')
  await click(zhang, `${panel} .close`)
  await zhang.page.locator('.ql-editor').click()
  await zhang.send('我来看看')
  await (await li.row('我来看看')).waitForSelector('::-p-text(三哥)')
})

it('shows an announcement to everybody at once, until it is taken down', async () => {
  const [card, editor] = ['.group-announcement', '.announcementPropagation']
  const shown = (text: string) => zhang.page.waitForSelector(`${card} ::-p-text(${text})`)
  const gone = () => zhang.page.waitForSelector(card, { hidden: true })
  const open = () => click(li, '.chat-pane header [aria-label="群公告"]')
  const press = async (text: string) =>
    li.page.locator(`:is(${editor}, [role=dialog]) button ::-p-text(${text})`).click()
  /** What is pinned closes the panel. */
  async function publish(button: string, text: string, confirm: string) {
    await press(button)
    await li.page.waitForSelector(`${editor} textarea:focus`)
    await li.page.keyboard.type(text.slice(0, 2))
    await click(li, `${editor} header`)
    await li.page.keyboard.type(text.slice(2))
    await press('完成')
    await press(confirm)
    await li.page.waitForSelector(editor, { hidden: true })
  }
  async function choose(text: string) {
    await click(li, `${editor} [aria-label="更多"]`)
    await li.page.locator(`#contextMenuId ::-p-text(${text})`).click()
  }

  await click(li, `${panel} .close`)
  await open()
  await publish('新建', '周五下午走查', '发布')
  await shown('周五下午走查')
  await zhang.hears('@所有人 群公告：周五下午走查')
  await click(zhang, `${card} [aria-label="关闭"]`)
  await gone()
  await open()
  await publish('编辑', '，改到三点', '确定')
  await shown('周五下午走查，改到三点')

  await open()
  await choose('移入历史记录')
  await gone()
  await publish('发布群公告', '先不走查了', '发布')
  await shown('先不走查了')
  await open()
  await choose('删除')
  await click(li, '.confirm-wrapper .theme-btn')
  await gone()
})
