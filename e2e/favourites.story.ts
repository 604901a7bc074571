/*
 * Follows a favourite from a chat message through the list of favourites: kept, found, removed,
 * searched, read and sent on. The list starts with sample entries, enough to load further pages
 * while scrolling. `shows` compares the exact number of boxes, so it also tells when a page or a
 * search result has arrived.
 */
import { test } from 'vitest'
import { startCompany } from './company'
import { confirmPicked, findPicker, pick } from './memberPickerPage'

const [service, zhang] = await startCompany([1001], undefined, { samples: true })

const boxes = 'article.box'
const shows = (count: number) =>
  zhang.page.waitForFunction(
    (box, wanted) => document.querySelectorAll(box).length === wanted,
    {},
    boxes,
    count,
  )
const choose = async (text: string, place = 'nav') =>
  zhang.page.locator(`${place} ::-p-text(${text})`).click()

/**
 * Typing adds to the field, so the previous search has to be cleared before the next one.
 */
async function seek(text: string) {
  await zhang.page.type('nav .field input', text)
  await zhang.page.keyboard.press('Enter')
}

/** An entry of the menu of the favourite that says this. */
async function act(entry: string, text: string) {
  await zhang.page.waitForSelector(`${boxes} ::-p-text(${text})`)
  // Takes the first box that contains the text, so the words must be distinct enough to name one
  // favourite.
  const more = await zhang.page.evaluateHandle(
    (box, words) =>
      [...document.querySelectorAll<HTMLElement>(box)]
        .find(row => row.innerText.includes(words))!
        .querySelector<HTMLElement>('.more')!,
    boxes,
    text,
  )
  await more.click()
  await choose(entry, '#contextMenuId')
}

test('what was kept out of a chat is found, read, sent on and let go', async () => {
  const { page } = zhang
  await zhang.open('李四')
  service.control.message({ from: 2001, to: 1001, content: '钥匙在前台' })
  await (await zhang.row('钥匙在前台')).$('.bubble').then(bubble => bubble!.click({ button: 'right' }))
  await choose('收藏', '#contextMenuId')
  await page.waitForSelector('::-p-text(收藏成功)')

  await page.locator('[aria-label="收藏"]').click()
  await page.waitForSelector(`${boxes} ::-p-text(钥匙在前台)`)
  await act('取消收藏', '钥匙在前台')
  // Looks at the first box only, which is where the newest favourite was.
  await page.waitForFunction(box => !document.querySelector(box)!.textContent!.includes('钥匙'), {}, boxes)

  for (const pages of [2, 3, 4]) {
    // Scrolling to the end loads 15 more each time: 30, 45 and then 60 boxes.
    await page.$eval('.boxes', list => list.scrollTo(0, list.scrollHeight))
    await shows(pages * 15)
  }

  // A search can be ended in two ways, by the entry of the menu or by the button in the field. Two
  // neighbouring boxes prove that the list is back, since the search left only one.
  for (const end of ['[aria-label="收藏"]', 'nav .clear']) {
    await seek('主从切换演练')
    await shows(1)
    await page.locator(end).click()
    await page.waitForSelector(`${boxes} + ${boxes}`)
  }
  await seek('行，我准备两页')
  await shows(1)
  await choose('聊天记录', boxes)
  await page.waitForSelector('.chat-record ::-p-text(性能优化小结.md)')
  // waits until the record has slid in
  await page.locator('.chat-record header button').click()

  await act('转发', '的聊天记录')
  await pick(await findPicker(page), '李四')
  await confirmPicked(page)
  await page.waitForSelector('::-p-text(已转发给 李四)')
  await choose('去查看', 'body')
  await zhang.hears('张三和李四的聊天记录')
})
