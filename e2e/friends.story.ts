import { it } from 'vitest'
import type { ChatMember } from './chatPage'
import { startCompany } from './company'
import { loginPage } from './loginPage'

const [, zhang, li] = await startCompany([1001, 2001])

const contacts = async ({ page }: ChatMember, entry: string) => {
  await page.locator('.app-summary ::-p-text(通讯录)').click()
  await page.locator(`nav ::-p-text(${entry})`).click()
}

it('makes two members friends, who see it at once and after a restart', async () => {
  // one request has been there before
  await contacts(zhang, '新的好友')
  await zhang.page.waitForSelector('.request')

  await li.open('张三')
  await li.page.locator('.KW_IM-message-item .avatar').click()
  await li.page.locator('.foot ::-p-text(加好友)').click()
  await li.page.waitForSelector('.remark:focus')
  await li.page.keyboard.press('Enter')
  await li.page.waitForSelector('.foot ::-p-text(正在申请添加好友)')
  // the key press was for the dialog alone
  await li.page.waitForSelector('.remark', { hidden: true, timeout: 5000 })

  // whoever comes while the list is open is counted beside it, and stands there at the next look
  await zhang.page.waitForSelector('nav .badge.end ::-p-text(1)')
  await contacts(zhang, '我的好友')
  await contacts(zhang, '新的好友')
  await zhang.page.waitForSelector('.request:first-child ::-p-text(李四)')
  await zhang.page.locator('.request:first-child ::-p-text(同意)').click()
  await li.page.waitForSelector('.foot ::-p-text(取消好友)')

  await contacts(zhang, '我的好友')
  await zhang.page.locator('.member-module ::-p-text(李四)').click()
  await zhang.press('发消息')
  await zhang.page.waitForFunction(() => document.activeElement?.classList.contains('ql-editor'))
  await zhang.send('以后直接找我')
  await li.page.keyboard.press('Escape')
  await li.hears('以后直接找我')

  await loginPage(li.page).reload()
  await contacts(li, '我的好友')
  await li.page.waitForSelector('.pane-bar ::-p-text(我的好友)')
  await li.page.waitForSelector('.member-module ::-p-text(张三)')
})
