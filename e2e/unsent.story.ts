/*
 * Checks what a client still holds of messages and drafts after a restart, after signing out and
 * after a conversation was taken off the list. The stories look both at the page and, through
 * `isKept`, into the page's own database. They run in order: the second goes on with the client
 * and the draft of the first. Before a client is stopped, a story waits until the text is on the
 * disk.
 */
import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { samplePassword } from '#service/company/seed'
import { startReturning } from './company'
import { loginPage } from './loginPage'

const { service, start, first } = await startReturning(1001)
/**
 * Replaced at each restart; whoever holds on to the old one speaks to a client that has stopped.
 */
let zhang = first

/** In the page: whether that is among the texts which wait for their sending. */
const isKept = (text: string) =>
  new Promise<boolean>(done => {
    // Runs in the page, so it can use nothing from this module. All records are searched as one
    // JSON text, which is why a piece such as `"isUnlisted":true` can be looked for as well as a
    // message.
    indexedDB.open('unsent').onsuccess = ({ target }) => {
      const { result: database } = target as IDBOpenDBRequest
      database.transaction('records').objectStore('records').getAll().onsuccess = event => {
        done(JSON.stringify((event.target as IDBRequest).result).includes(text))
        // A connection left open would block a later upgrade or deletion of the database.
        database.close()
      }
    }
  })

it('keeps what did not leave, and what was not finished, over a restart', async () => {
  await zhang.open('李四')
  // The picture cannot be uploaded, so its message ends as failed. The text further down is still
  // under way when the client stops; these are the two cases that the restart has to bring back.
  service.control.addRule({ method: 'POST', path: '/sysadmin/rest/resource/*', status: 503, times: 99 })
  await zhang.pastePicture(300, 200)
  await zhang.page.waitForSelector('.ql-editor img')
  await zhang.send('')
  await zhang.page.waitForSelector('[aria-label=重新发送]')
  await zhang.page.setOfflineMode(true)
  service.control.drop(1001)
  await zhang.send('隧道里写的')
  await zhang.page.waitForSelector('[aria-label=发送中]')
  await zhang.write('下一句还没')
  // Stopping earlier could outrun the saving of the draft.
  await until('the draft on the disk', () => zhang.page.evaluate(isKept, '下一句还没'))
  await zhang.stop()
  // From here uploads work again, so that sending anew can succeed.
  service.control.clearRules()

  zhang = await start()
  await zhang.page.waitForSelector('.KW_IM-digest-item ::-p-text([草稿])')
  // rows still move while the list comes, and a click may miss
  await until('the conversation', async () => {
    await (await zhang.page.$('.KW_IM-digest-item .name ::-p-text(李四)'))?.click()
    return zhang.page.$('.chat-pane header ::-p-text(李四)')
  })
  await expect.poll(zhang.draft).toBe('下一句还没')
  // Two: the picture that had failed and the text that was still being sent. Neither goes out by
  // itself; both wait for a press.
  await zhang.page.waitForFunction(() => document.querySelectorAll('[aria-label=重新发送]').length === 2)
  await zhang.page.$$eval('[aria-label=重新发送]', marks =>
    marks.forEach(mark => (mark as HTMLElement).click()),
  )
  await zhang.page.waitForFunction(
    () => !document.querySelector('[aria-label=重新发送], [aria-label=发送中]'),
  )
  // Exactly one row: the text was neither lost nor sent twice.
  expect((await zhang.rows()).filter(row => row.includes('隧道里写的'))).toHaveLength(1)
})

it('keeps both also for who signs out', async () => {
  const { page, open, send, write, draft } = zhang
  service.control.drop(1001, { silent: true })
  await page.locator('.ql-editor').click()
  // The draft of the first story still stands in the editor, and this is typed in addition to it.
  await send('，下班前写的')
  await page.waitForSelector('[aria-label=发送中]')
  await write('明天再说')
  await until('the draft on the disk', () => page.evaluate(isKept, '明天再说'))

  await page.locator('.nav-user-avatar').click()
  await page.locator('.user-card .row ::-p-text(退出登录)').click()
  const login = loginPage(page)
  await login.opens('/login')
  // Signed out, the draft cannot be read among the records, and yet it is back in the editor after
  // the next log-in.
  expect(await page.evaluate(isKept, '明天再说')).toBe(false)
  // `write` is not told a field, so the password field must have the focus before.
  await page.waitForSelector('input[type=password]:focus')
  await write(samplePassword)
  await page.keyboard.press('Enter')
  await login.agree()
  await login.opens('/main/im')
  await open('李四')
  await expect.poll(draft).toBe('明天再说')
  await page.locator('[aria-label=重新发送]').click()
  await page.waitForSelector('[aria-label=重新发送]', { hidden: true })
})

it('lists again to whom somebody had begun to write for the first time, until he takes it off the list', async () => {
  async function find(name: string) {
    const { page } = zhang
    await page.keyboard.down('Control')
    await page.keyboard.press('f')
    await page.keyboard.up('Control')
    await page.waitForSelector('.fs-search-bar .result-content')
    await page.keyboard.type(name)
    // a group that has him may be found first
    await page.locator(`.search-result [aria-label="联系人"] .result-item ::-p-text(${name})`).click()
    await page.waitForSelector(`.chat-pane header ::-p-text(${name})`)
    // Only now do the next keys land in the editor and no longer in the search.
    await page.waitForFunction(() => document.activeElement?.classList.contains('ql-editor'))
  }
  async function startAnew() {
    await zhang.stop()
    zhang = await start()
    // what the service knows of the list has come
    await zhang.page.waitForFunction(() => {
      // A dash stands for a count that is not known yet. The length is asked for too, since
      // `every` is true of an empty list.
      const counts = [...document.querySelectorAll('.card .count')]
      return counts.length > 0 && counts.every(({ textContent }) => textContent !== '-')
    })
  }
  const row = '.KW_IM-digest-item ::-p-text(初次联系)'

  await find('周子墨')
  await zhang.write('初次联系')
  await until('the draft on the disk', () => zhang.page.evaluate(isKept, '初次联系'))
  await startAnew()
  // The button that closes a row is looked for under `:hover`, so the mouse has to be there first.
  await (await zhang.page.waitForSelector(row))!.hover()
  await zhang.page.locator('.KW_IM-digest-item:hover .close').click()
  await zhang.page.waitForSelector(row, { hidden: true })
  await until('the note on the disk', () => zhang.page.evaluate(isKept, '"isUnlisted":true'))

  await startAnew()
  // Looks only once, which proves something because `startAnew` has waited for the counts.
  expect(await zhang.page.$(row)).toBeNull()
  await find('周子墨')
  // Off the list does not mean thrown away: the draft is still there when he is found again.
  await expect.poll(zhang.draft).toBe('初次联系')
})
