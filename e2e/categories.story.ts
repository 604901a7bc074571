import { expect, it } from 'vitest'
import { TestDevice } from '#service/testing/imClient'
import { startReturning } from './company'

const { service, start, first } = await startReturning(1001, { conversations: false })
let zhang = first

/** Every tab that has something, a dot as "•". */
const marks = () =>
  zhang.page.$$eval('.strip .tab', tabs =>
    tabs
      .map(tab => (tab.querySelector('.dot') ? `${tab.textContent}•` : tab.textContent))
      .filter(text => /[\d•]/.test(text)),
  )
const tabs = () => zhang.page.$$eval('.strip .tab .name', names => names.map(name => name.textContent))
const rows = () => zhang.page.$$eval('[role=option] .name', names => names.map(name => name.textContent))

const click = (selector: string) => zhang.page.locator(selector).click()
const openTab = (name: string) =>
  zhang.page.$$eval(
    '.strip .tab',
    (all, wanted) => (all.find(tab => tab.textContent.includes(wanted)) as HTMLElement).click(),
    name,
  )
async function opensAt(row: string, title: string) {
  await click(`[data-message] ::-p-text(${row})`)
  await zhang.page.waitForSelector(`.chat-pane header ::-p-text(${title})`)
  await zhang.hears(row)
}

it('tells on its tabs who mentions, urges or writes to him, until he has read and handled it', async () => {
  const { id: project } = service.control.createGroup({ name: '项目', owner: 2001, members: [1001] })
  await click('.tab-menu-button')
  await zhang.press('管理')
  await click('.columns .row ::-p-text(加急)')
  await zhang.press('保存')
  service.control.message({
    from: 2001,
    to: project,
    type: 'groupchat',
    content: '{"content":"@张三 看一下排期","atuser":["1001"]}',
  })
  const { id: packetId } = service.control.message({ from: 2001, to: 1001, content: '合同今天要签' })
  const li = await TestDevice.connect(service, 2001)
  await li.rest('POST', 'ding/userChat/message', { chatId: '1001.zeq.drumlet', packetId })
  li.close()
  await expect.poll(marks).toEqual(['@我•', '单聊1', '未读3', '加急1'])

  await openTab('@我')
  await opensAt('看一下排期', '项目')
  await expect.poll(marks).toEqual(['单聊1', '未读1', '加急1'])
  await openTab('加急')
  await opensAt('合同今天要签', '李四')
  await expect.poll(marks).toEqual([])

  await zhang.does('更多', '合同今天要签')
  await click('[role=menuitem] ::-p-text(稍后处理)')
  await expect.poll(marks).toEqual(['稍后处理1'])
  await openTab('稍后处理')
  const row = await zhang.page.waitForSelector('[data-message] ::-p-text(合同今天要签)')
  await row!.click({ button: 'right' })
  await click('[role=menuitem] ::-p-text(设已处理)')
  await expect.poll(marks).toEqual([])
})

it('keeps the groups that he makes, with their places, over a restart', async () => {
  await openTab('全部')
  // its row may still be on its way to another place
  await zhang.page.locator('.KW_IM-digest-item .name ::-p-text(李四)').click({ button: 'right' })
  await zhang.page.locator('[role=menuitem] ::-p-text(添加到分组)').hover()
  await click('.quick-entry ::-p-text(新增分组)')
  await zhang.page.waitForSelector('#group-name:focus')
  await zhang.page.keyboard.type('客户')
  await click('.dialog .theme-btn')
  await expect.poll(async () => (await tabs()).at(-1)).toBe('客户')

  await click('.tab-menu-button')
  await zhang.press('管理')
  await zhang.page.waitForSelector('.columns .row ::-p-text(客户)')
  await zhang.page.$eval('.columns .column .row:last-child .toggle', row => (row as HTMLElement).focus())
  await zhang.page.keyboard.down('Alt')
  for (let step = 0; step < 8; step++) await zhang.page.keyboard.press('ArrowUp')
  await zhang.page.keyboard.up('Alt')
  await zhang.press('保存')
  await expect.poll(async () => (await tabs()).slice(0, 2)).toEqual(['全部', '客户'])

  await zhang.stop()
  zhang = await start()
  await expect.poll(async () => (await tabs()).slice(0, 2)).toEqual(['全部', '客户'])
  await openTab('客户')
  await expect.poll(rows).toEqual(['李四'])
})
