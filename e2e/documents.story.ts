/*
 * Lets two members of one company work on the same documents, in the panel beside a chat and in
 * the pages of the library. The tests build on each other: folders, tables, search texts and open
 * places left by one are the starting point of another, so their order matters. `press` and
 * `useFile` act on a page, while `libraryPage` finds the page of a document or of the library
 * among the targets of the browser. What one member changes is mostly checked through what the
 * other then sees.
 */
import type { Page } from 'puppeteer-core'
import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import type { ChatMember } from './chatPage'
import { startCompany } from './company'

const [, zhang, li] = await startCompany([1001, 2001])

/** Waits until it stands still: menus and dialogs move while they open. */
const press = (page: Page, selector: string) => page.locator(selector).click()

/** The panel beside the developers' group, which has documents. */
async function openDocuments({ page, open }: ChatMember) {
  await open('产品研发部')
  // a press beside it has closed the one that was open
  await page.waitForSelector('.file-record', { hidden: true })
  await press(page, '[aria-label="文件记录"]')
  await page.waitForSelector('.file-record .file')
}
const names = ({ page }: ChatMember) =>
  page.$$eval('.file-record .file .name', found => found.map(name => (name as HTMLElement).innerText.trim()))
/** A button of a file's row; it shows under the pointer. */
async function useFile({ page }: ChatMember, name: string, button: string) {
  const file = await page.waitForSelector(`.file-record .file ::-p-text(${name})`)
  await file!.hover()
  // Climbs from the name to its row and looks for the button there, since other rows have buttons
  // with the same label.
  const found = await file!.evaluateHandle(
    (element, label) => element.closest('.file')!.querySelector(`[aria-label="${label}"]`)!,
    button,
  )
  await (found as unknown as { click(): Promise<void> }).click()
}

it('a member takes the right to download away, and another one is refused', async () => {
  await openDocuments(zhang)
  await useFile(zhang, '会议纪要', '更多')
  const { page } = zhang
  await press(page, '::-p-text(权限设置)')
  await press(page, '[role=dialog] ::-p-text(仅可下载)')
  await press(page, '.el-dropdown-menu ::-p-text(仅可预览)')
  await press(page, '[role=dialog] .foot ::-p-text(确定)')
  // The choice is confirmed twice, first in the dialog and then in a summary of it.
  await press(page, '[role=dialog] .summary ::-p-text(确定)')
  await page.waitForSelector('::-p-text(权限修改成功)')

  await openDocuments(li)
  await li.page.type('.file-record input', '纪要')
  await li.page.keyboard.press('Enter')
  // The search has to have narrowed the list to one row first, or the button could be taken from a
  // list about to be replaced.
  await li.page.waitForFunction(() => document.querySelectorAll('.file-record .file').length === 1)
  await useFile(li, '会议', '下载')
  await li.page.waitForSelector('::-p-text(您暂无此文件下载权限)')
  // Closes the message, so that it doesn't lie over the page in the next test.
  await press(li.page, '.confirm-wrapper ::-p-text(确定)')
})

it('a new folder is there for everybody, and a file comes down from it', async () => {
  const { page } = zhang
  await press(page, '[aria-label="新建/上传"]')
  await press(page, '.menu ::-p-text(新建文件夹)')
  // The characters `<`, `>` and `&` must come back as plain text, here and in the other member's
  // list.
  await page.locator('[role=dialog] input').fill('验收 <1> & 2')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.file ::-p-text(验收 <1> & 2)')
  await press(page, '.file ::-p-text(发布资料)')
  await page.waitForSelector('.file ::-p-text(发布检查表)')
  await useFile(zhang, '发布检查表', '下载')
  await page.waitForSelector('.file [aria-label="打开"]')

  // The search of the previous test is still in the field and would hide the new folder.
  await li.page.locator('.file-record [aria-label="清空"]').click()
  await li.page.waitForFunction(() => document.querySelectorAll('.file-record .file').length > 1)
  expect(await names(li)).toContain('验收 <1> & 2')
})

/** A page of the library, by a piece of its address, once it shows the text. */
const libraryPage = ({ page }: ChatMember, address: string, text: string) =>
  until(text, async () => {
    const targets = page.browser().targets()
    const found = await targets.find(target => target.url().includes(address))?.asPage()
    // A page that is just navigating loses its context and rejects the call; that counts as not
    // there yet.
    const isThere = await found
      ?.evaluate(part => document.body.innerText.includes(part), text)
      .catch(() => false)
    return isThere && found
  })

const back = '[aria-label="返回"]'

it('a file leads back to the folder that it was opened in, and nowhere when it was opened by itself', async () => {
  const { page } = li
  await press(page, '.file-record .file ::-p-text(会议纪要)')
  const alone = await libraryPage(li, 'fileDetail', '会议纪要.txt')
  expect(await alone.$(back)).toBeNull()

  await press(page, '.main-menu [aria-label="文库"]')
  const library = await libraryPage(li, '/file/index.html?', '产品研发部')
  // Each press waits for its row, so the loop follows the folders down as they load. One step back
  // from 第二轮回归 must then end in 测试报告.
  for (const name of ['产品研发部', '测试报告', '第二轮回归']) await press(library, `.row ::-p-text(${name})`)
  await press(library, back)
  await library.waitForSelector('.crumb:last-child ::-p-text(测试报告)')
  // a second step back would leave the library
  expect(await library.$(back)).toBeNull()
})

it('the entry of the library leads from whatever is open there back to the list, and not past a name that is typed', async () => {
  const toList = () => press(li.page, '.main-menu [aria-label="文库"]')
  const library = await libraryPage(li, '/file/index.html?', '第二轮回归')
  await press(library, '::-p-text(新建文件夹)')
  await library.locator('dialog input').fill('第三轮')
  // The dialog with the typed name is open at this moment. The entry must not take it away, which
  // the next line proves by confirming it.
  await toList()
  await press(library, 'dialog ::-p-text(确定)')
  await press(library, '.row ::-p-text(第三轮)')
  await library.waitForSelector('.crumb:last-child ::-p-text(第三轮)')
  await toList()
  // A single crumb means that the list is at its top, with no folder open.
  await library.waitForSelector('.crumb:only-child')
  for (const name of ['产品研发部', '测试报告', '第二轮回归']) await press(library, `.row ::-p-text(${name})`)
  await library.waitForSelector(back)
  await toList()
  await library.waitForSelector('.crumb:only-child')
  // Leaves the library in 测试报告, where the next test expects to return.
  for (const name of ['产品研发部', '测试报告']) await press(library, `.row ::-p-text(${name})`)
})

// The same cancel button has to lead to two places: to the open folder when the dialog came from
// the library, and to the page of settings when it came from there.
it('who gives up synchronising a folder is back in it', async () => {
  const { page } = li
  const library = await libraryPage(li, '/file/index.html?', '第二轮回归')
  await press(library, '::-p-text(同步设置)')
  await press(page, '[role=dialog] .foot ::-p-text(取消)')
  await page.waitForFunction(() => location.hash === '#/main/library')
  await library.waitForSelector('.crumb:last-child ::-p-text(测试报告)')

  await press(page, '.setting-menu ::-p-text(云同步)')
  await press(page, '::-p-text(新建同步)')
  await press(page, '[role=dialog] .foot ::-p-text(取消)')
  await page.waitForSelector('[role=dialog]', { hidden: true })
  expect(await page.evaluate(() => location.hash)).toContain('cloudSync')
})

it('what somebody writes into a new table is there again after its window has closed, and stored when he says so', async () => {
  const { page } = zhang
  // Looked up anew at each use, because the first editor closes with its window and the second is
  // another page.
  const editor = () => libraryPage(zhang, 'fileEdit', '保存')
  await openDocuments(zhang)
  await press(page, '[aria-label="新建/上传"]')
  await press(page, '.menu ::-p-text(新建表格文档)')
  await page.locator('[role=dialog] input').fill('预算')
  await page.keyboard.press('Enter')
  let table = await editor()
  await press(table, '.grid td')
  await table.keyboard.type('差旅')
  await table.keyboard.press('Enter')
  await table.keyboard.type('1280')
  // What was typed has to be in the local storage before the window closes, as nothing has been
  // saved to the service yet.
  await table.waitForFunction(() => JSON.stringify(localStorage).includes('1280'))
  const strip = await zhang.window('browser.html')
  await press(strip, '.tab .close')
  // The document may only be opened again after the old editor is gone, or `editor` could find
  // that one.
  await until('the end of the window', () => table.isClosed())

  await press(page, '.file-record .file ::-p-text(预算)')
  await press(await libraryPage(zhang, 'fileDetail', '预算.xlsx'), 'button ::-p-text(继续编辑)')
  table = await editor()
  // The editor says that it holds content which isn't saved, so the cells came from the draft.
  await table.waitForSelector('.said ::-p-text(没有保存的内容)')
  await press(table, 'button ::-p-text(保存)')
  await table.waitForSelector('.said ::-p-text(已保存)')
  await table.goBack()
  await libraryPage(zhang, 'fileDetail', '1280')
})

it('two write into one table at the same time, and neither loses a cell', async () => {
  const editors = [await libraryPage(zhang, 'fileDetail', '1280')]
  await editors[0]!.evaluate(async () => {
    const { ask } = globalThis as unknown as { ask: (path: string, body: object) => Promise<unknown> }
    // The id stands in the query behind the hash: `#/x?fid=7` gives `7`.
    const fid = new URLSearchParams(location.hash.split('?')[1]).get('fid')
    await ask('/sorrel-ec-file/rest/pc/auth/group', { fid, authGroup: { roleId: 19 } })
  })
  await press(li.page, '.main-menu [aria-label="文库"]')
  const library = await libraryPage(li, '/file/index.html?', '测试报告')
  // This library is still in the folder that an earlier test left open, so the way leads up to the
  // top first and then down to the table.
  for (const place of ['.crumb ::-p-text(文库)', '.row ::-p-text(产品研发部)', '.row ::-p-text(预算)'])
    await press(library, place)
  editors.push(library)
  await Promise.all(editors.map(page => press(page, 'button ::-p-text(在线编辑)')))
  const [one, other] = (await Promise.all(
    [zhang, li].map(member => libraryPage(member, 'fileEdit', '保存')),
  )) as [Page, Page]
  // The first row of the grid is passed over: `cell(2)` is in the third `tr`, which is the second
  // row of content and holds 1280.
  const cell = (place: number) => `.grid tr:nth-child(${place + 1}) td`
  async function write(page: Page, texts: string[]) {
    for (const [at, text] of texts.entries()) {
      // The triple click makes the new text replace the old one, so that 1280 becomes 1300 and not
      // a mixture of both.
      await page.locator(cell(at + 2)).click({ count: 3 })
      await page.keyboard.type(text)
    }
  }
  await write(one, ['1300', '住宿'])
  // The empty text types nothing, so this member leaves the third cell alone. The two collide in
  // the second cell only, while 住宿 and 餐费 each come from one side.
  await write(other, ['1400', '', '餐费'])
  await Promise.all([one, other].map(page => press(page, 'button ::-p-text(保存)')))
  // Which save arrives second isn't fixed. The page that shows the hint is the late one, and
  // `Promise.any` ignores that the other never shows it.
  const late = await Promise.any([one, other].map(page => page.waitForSelector('.hint').then(() => page)))
  const texts = () =>
    late.$$eval('.grid tr td:nth-child(2)', cells => cells.slice(0, 4).map(td => td.textContent))
  // The cell that both changed keeps both values, in either order, depending on who was late.
  const both = ['差旅', expect.stringMatching(/^(1300 \/ 1400|1400 \/ 1300)$/), '住宿', '餐费']
  expect(await texts()).toEqual(both)
  await press(late, 'button ::-p-text(保存)')
  await late.waitForSelector('.said ::-p-text(已保存)')
  // Saving the merged table must not merge it once more or drop a cell.
  expect(await texts()).toEqual(both)
})

it('a document that somebody begins in the library lies in the folder that was open', async () => {
  const { page } = li
  await press(page, '.main-menu [aria-label="文库"]')
  const library = await libraryPage(li, '/file/index.html?', '我的文件')
  await press(library, '.row ::-p-text(我的文件)')
  await press(library, 'button ::-p-text(新建文档)')
  await library.locator('dialog input').fill('周报')
  await library.keyboard.press('Enter')
  await press(library, 'h1[data-hint]')
  await library.keyboard.type('第一周')
  await press(library, 'button ::-p-text(保存)')
  await library.waitForSelector('.said ::-p-text(已保存)')
  // The way back must end in the folder where the document was begun; its row there carries the
  // ending that the typed name lacked.
  await press(library, '[aria-label="返回"]')
  await press(library, '.row ::-p-text(周报.docx)')
  await library.waitForSelector('article ::-p-text(第一周)')
})
