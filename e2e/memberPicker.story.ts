/*
 * Opens the member picker from a chat and follows a choice back to it, as sent cards or as an
 * answer to the page that asked. The picker is a page of its own, so steps there alternate with
 * steps in the client's page. The tests use one client in turn and build on each other: the second
 * needs what the first has loaded, and the third looks for a card that the first has sent.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'puppeteer-core'
import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startCompany } from './company'
import { findPicker, pick } from './memberPickerPage'

const [service, zhang] = await startCompany([1001])

// a copy of the page that came meanwhile would not know what this one has learnt
service.control.addRule({ path: '/ombra-apcom-file/zeq-resource/*', status: 503 })

/**
 * A later call finds the next picker, as take marks a document when it is first found.
 */
const picker = () => findPicker(zhang.page)
const press = async (page: Page, text: string) =>
  (await page.waitForSelector(`button ::-p-text(${text})`))!.click()
const chosen = (page: Page) =>
  page.$$eval('.chosen .name', names => names.map(name => (name as HTMLElement).innerText))

it('sends the cards of the people who were picked, by search and by department', async () => {
  await zhang.open('李四')
  await zhang.page.click('[aria-label=发送名片]')
  const page = await picker()
  await page.type('.search', 'wangwu')
  await pick(page, '王五')
  // A value set by script raises no input event, so one is sent by hand; without it the page would
  // not learn that the search for wangwu is over.
  await page.$eval('.search', field => {
    ;(field as HTMLInputElement).value = ''
    field.dispatchEvent(new Event('input'))
  })
  await pick(page, '产品与技术中心')
  await pick(page, '产品研发部')
  await pick(page, '赵六')
  await expect.poll(() => chosen(page)).toEqual(['王五', '赵六'])
  await press(page, '确定')
  await zhang.hears('王五')
  await zhang.hears('赵六')
  expect(await zhang.page.$eval('.common-dialog', dialog => dialog.checkVisibility())).toBe(false)
})

it('stands again without the service, with what it knew', async () => {
  service.control.addRule({ path: '/sorrel-ec-base/zul-wh/zeq-bridge/choice', status: 503 })
  await zhang.page.click('[aria-label=发送名片]')
  const page = await picker()
  await pick(page, '产品与技术中心')
  await pick(page, '产品研发部')
  await pick(page, '钱思远')
  await expect.poll(() => chosen(page)).toEqual(['钱思远'])
  await press(page, '取消')
  await until('the dialog to close', () =>
    zhang.page.$eval('.common-dialog', dialog => !dialog.checkVisibility()),
  )
})

it('lets no page of others choose in the user’s name what he has cancelled', async () => {
  const foreign = createServer((_request, response) => response.end('<title>x</title>foreign'))
  // Port 0 takes a free one, and the host foreign.localhost gives the page an origin other than
  // the client's.
  await new Promise<void>(done => foreign.listen(0, 'localhost', done))
  const url = `http://foreign.localhost:${(foreign.address() as AddressInfo).port}/`
  const hosted = (place: string) =>
    until(`the page at ${place}`, () => {
      const targets = zhang.page.browser().targets()
      // Addresses are compared whole, so that the page and its dialog, which differ by the last
      // word, are not mixed up.
      return targets.find(target => target.url() === place)?.asPage()
    })
  await zhang.open('李四')
  await zhang.page.click('[aria-label=发送名片]')
  // Opened and cancelled, so that a choice has been asked for and given up before the foreign page
  // sends one.
  await press(await picker(), '取消')

  const chat = await zhang.page.evaluate(() => location.hash)
  const go = (place: string) => zhang.page.evaluate(hash => void (location.hash = hash), place)
  await go(`/main/commonNav/x?serviceCode=x&url=${url}`)
  const page = await hosted(url)
  await page.click('body')
  await page.evaluate(`void korvane.openWebviewDialog({ url: '${url}dialog' })`)
  const members = [{ memberId: '2002', id: '2002', name: '我明天辞职' }]
  const data = { requestId: '1', callbackKey: 'onConfirm', args: [{ members }] }
  const choice = JSON.stringify({ type: 'selectMembersInvokeHostCallback', data })
  const dialog = await hosted(`${url}dialog`)
  // JSON can stand in the script as a literal. The choice is sent before the close, while the
  // dialog is still there to send it.
  await dialog.evaluate(`korvane.sendToWindow(${choice}), korvane.sendToWindow({ type: 'close' })`)
  await zhang.page.waitForFunction(() => !document.querySelector('.common-dialog')?.checkVisibility())
  foreign.close()
  await go(chat)
  // The card from the first test shows that the chat is drawn again; only then does the absence of
  // the other text mean anything.
  await zhang.hears('赵六')
  expect(await zhang.page.evaluate(() => document.body.innerText)).not.toContain('我明天辞职')
})

it('lets a hosted page ask for people and groups, and gives it the user’s line too', async () => {
  await zhang.page.click('[aria-label=发送名片]')
  const asking = await picker()
  // Not awaited here: the promise settles once the second picker is finished, and waiting for it
  // now would keep the steps below from running.
  const answer = asking.evaluate(() => {
    const page = globalThis as unknown as { korvane: { sendToWindow(record: object): void } }
    const data = { showMessage: true, tabsList: ['org', 'myteam'] }
    page.korvane.sendToWindow({ type: 'openSelectionComponent', data })
    // The listener is added after the request but in the same run of script, so no answer can slip
    // in between.
    return new Promise<unknown>(done =>
      addEventListener(
        'message',
        event => event.data.type === 'completePersonnelSelection' && done(event.data),
      ),
    )
  })
  const page = await picker()
  await pick(page, '产品与技术中心')
  await pick(page, '产品研发部')
  await pick(page, '王五')
  await press(page, '内部群')
  await pick(page, '星河科技全员群')
  // The accompanying line is typed in the client's own page, and Enter there finishes the choice
  // made in the picker.
  await zhang.page.type('.message', '请看')
  await zhang.page.keyboard.press('Enter')
  expect(await answer).toMatchObject({
    members: [{ memberId: '2002', memberName: '王五' }],
    groups: [{ groupName: '星河科技全员群' }],
    messageText: '请看',
  })
})
