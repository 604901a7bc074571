/*
 * Plays user 2001 at the to-do list of one real client, while the test gives out work through the
 * controls of the service. All stories share that client and its service, and a story begins with
 * the page and the to-dos that the one before it has left, so their order matters. What the
 * service is told shows up in the page by itself; each step therefore waits for a row, a toast or
 * the count before it goes on.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { TestClient } from '#service/testing/client'
import { startCompany } from './company'

const [service, li] = await startCompany([2001], undefined, { networkEnabled: true })

/**
 * Nothing waits for the call itself: a story waits for the row or the count that follows from it.
 */
const give = (title: string, more: object = {}) =>
  service.control.workItem({ starter: '1001', handler: '2001', category: 'sales', title, content: '', more })

const count = () => li.page.$eval('.todo_digest .count', found => found.textContent)
const click = async (selector: string) => (await li.page.waitForSelector(selector))!.click()
/** To be asked before it says so: a toast soon leaves. */
const tells = (text: string) => li.page.waitForSelector(`.toast ::-p-text(${text})`)
/**
 * Looks at the text of the whole list area, so a title must differ from whatever else stands
 * there. The function runs in the page and sees nothing of this module, hence the title goes in as
 * an argument.
 */
const gone = (title: string) =>
  li.page.waitForFunction(text => !document.querySelector('.area')!.textContent!.includes(text), {}, title)

/** Opens them while what stands before the categories is slow to come. Tells all that their row has shown by then. */
async function openSlowly() {
  const marks = '/ombra-apcom-messagecenter/rest/tagInfo/list'
  service.control.addRule({ path: marks, delay: 500 })
  // A handle, because the observer goes on filling the array after this call has returned; a plain
  // evaluate would bring back a copy that is still empty. `jsonValue` fetches the entries at the
  // end.
  const seen = await li.page.evaluateHandle(() => {
    const rows: string[] = []
    new MutationObserver(() => {
      const row = document.querySelector('.centre [role="tablist"][aria-label="分类"]')?.textContent
      if (row && row !== rows.at(-1)) rows.push(row)
    }).observe(document.body, { childList: true, subtree: true, characterData: true })
    return rows
  })
  // Listens before the click, so that the answer cannot pass unnoticed.
  const answer = li.page.waitForResponse(response => response.url().includes(marks))
  await click('.cards .todo_digest')
  await answer
  // The answer has come by now, but its tabs may not be drawn yet.
  for (const kind of ['优先处理', '审批'])
    await li.page.waitForSelector(`.centre [role="tab"] ::-p-text(${kind})`)
  return seen.jsonValue()
}

it('moves no kind of to-dos under the pointer while the service is slow', async () => {
  const first = await openSlowly()
  const whole = first.at(-1)!
  expect(whole).toMatch(/^全部 优先处理 审批/)
  // Each earlier state must be a beginning of the last one. With “全部 优先处理 审批” at the end, “全部” may
  // come before it, but “全部 审批” may not: there 审批 would have moved aside for 优先处理.
  expect(first.filter(row => !whole.startsWith(row))).toEqual([])
  await li.open('张三')
  // The second time even growing is too much: the whole row has to be the one state seen.
  expect(await openSlowly()).toEqual([whole])
})

it('shows at once what somebody waits for, and lets its user sign and approve it on the spot', async () => {
  const { page } = li
  await click('.cards .todo_digest')
  await page.waitForSelector('article.row')
  await expect.poll(count).toBe('1')

  // With this configuration the first attempt to approve is refused for want of a signature, and
  // the dialog stays open for it.
  give('年度框架合同', { buttonConfig: { common: { usecloudsignature: true, cloudsignature: true } } })
  await page.waitForSelector('article.row ::-p-text(年度框架合同)')
  await expect.poll(count).toBe('2')

  // the newest stands first
  await click('article.row .theme-btn')
  // The wait for the toast starts before the click does. One after the other, the toast could be
  // gone before anybody looked.
  await Promise.all([tells('云签名必签'), click('.todo-approve-dialog [type="submit"]')])
  await click('.approve-signature .fs-icon-btn')
  await click('.approve-signature .menu button')
  // The signature is one stroke by the real mouse, from 100, 100 to 200, 150 within the canvas.
  const { x, y } = (await (await page.waitForSelector('.sign-name canvas'))!.boundingBox())!
  await page.mouse.move(x + 100, y + 100)
  await page.mouse.down()
  await page.mouse.move(x + 200, y + 150, { steps: 4 })
  await page.mouse.up()
  await click('.sign-name .theme-btn')
  await page.waitForSelector('.approve-signature img')
  await Promise.all([tells('审批成功'), click('.todo-approve-dialog [type="submit"]')])
  await gone('年度框架合同')
  // One to-do at first, two with the contract, and one again now that it is approved.
  await expect.poll(count).toBe('1')

  await click('[role="tab"] ::-p-text(已办)')
  await page.waitForSelector('article.row ::-p-text(年度框架合同)')
})

it('approves what the hand was on, and not what has only just come there', async () => {
  const { page } = li
  await click('[role="tab"] ::-p-text(待办)')
  await page.waitForSelector('article.row')
  const button = (await page.$('article.row .theme-btn'))!
  await button.hover()
  // The point is kept as numbers. A click on the element would follow the button wherever it
  // moved, but a hand stays where it is.
  const { x, y } = await button.clickablePoint()
  // what comes sooner after his last press, the user has moved himself
  await pause(1000)
  const meant = await page.$eval('article.row .title', title => title.textContent!)
  give('没有人读过的合同')
  await page.waitForSelector('article.row:first-child ::-p-text(没有人读过的合同)')
  // The new to-do is the first row by now. The press must still reach the one whose title was read
  // before, so that one has to go, and the new one is left for the next click.
  await page.mouse.click(x, y)
  await gone(meant)
  await click('article.row .theme-btn')
  await gone('没有人读过的合同')
})

it('approves by the part of a button that the edge of the list leaves', async () => {
  const { page } = li
  await click('[role="tab"] ::-p-text(待办)')
  // Nine are to come: with none left over, the count goes to 9 and must be 8 after the press.
  const all = Number(await count()) + 9
  for (let number = 1; number < 10; number++) give(`第${number}份合同`)
  await expect.poll(count).toBe(String(all))
  await page.waitForFunction(() => document.querySelectorAll('article.row').length > 5)
  const button = (await page.$('article.row .theme-btn'))!
  // Brings the button to the top of the list and then scrolls on by 60 per cent of its height. Of
  // a button 30 pixels high the upper 18 are hidden and 12 are left.
  const height = await button.evaluate(async found => {
    // until a frame is drawn, the list does not know how high its new rows are
    await new Promise(done => requestAnimationFrame(() => setTimeout(done)))
    found.scrollIntoView()
    let list = found.parentElement!
    // The nearest ancestor that is scrolled is the list, which holds only once `scrollIntoView`
    // has moved it.
    while (!list.scrollTop) list = list.parentElement!
    const own = found.getBoundingClientRect()
    list.scrollTop += own.height * 0.6
    return own.height
  })
  // Measured from the button's own corner: at a height of 30 this is 26, within the part still in
  // sight.
  const { x, y } = await button.clickablePoint({ x: 9, y: height - 4 })
  await page.mouse.click(x, y)
  await page.waitForSelector(`.todo_digest .count ::-p-text(${all - 1})`)
})

it('returns a to-do with the reason that it asks for, and says so', async () => {
  const { page } = li
  await click('[role="tab"] ::-p-text(待办)')
  give('没有附件的合同')
  await page.waitForSelector('article.row ::-p-text(没有附件的合同)')
  await click('article.row .actions ::-p-text(退回)')
  // The keys go to whatever has the focus, so the field must have it first.
  await page.waitForSelector('.todo-approve-dialog textarea:focus')
  await page.keyboard.type('请补上附件')
  await Promise.all([tells('已退回'), click('.todo-approve-dialog [type="submit"]')])
  await gone('没有附件的合同')
})

it('tells who has asked for something what was decided, while he looks at it', async () => {
  const asked = { starter: '2001', handler: '1001', category: 'travel', title: '去广州出差', content: '' }
  const { id } = service.control.workItem(asked)
  await click('[role="tab"] ::-p-text(我发起的)')
  await li.page.waitForSelector('article.row ::-p-text(去广州出差)')
  // The decision comes from a second session, that of 1001, and nothing is pressed in the client
  // that watches.
  const handler = new TestClient(service)
  handler.cookie = `a00=${service.control.tokens(1001).accessToken}`
  await handler.request('POST', '/sorrel-ec-iform/approvals/decide', { id, outcome: 'agree' })
  await li.page.waitForSelector('article.row ::-p-text(已完成)')
})

it('says in sight that nothing was found', async () => {
  await click('.centre input')
  await li.page.keyboard.type('火星')
  const text = await li.page.waitForSelector('.centre ::-p-text(没有相关结果，请重新输入)')
  // An element can be found while it lies outside the visible part, so its place is asked for as
  // well.
  await expect.poll(() => text!.isIntersectingViewport()).toBe(true)
})
