/*
 * Drives the page of one member against a service started for the run: first the form for a new
 * group, then the list of contacts. The helpers work through selectors and visible texts, and
 * waiting for a text doubles as the check that it appeared. The tests share one page and one
 * service, so what a test leaves open is where the next one begins. Rules given to
 * `service.control` stand in for a failing or demanding server and have to be set before the press
 * that triggers the request.
 */
import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startCompany } from './company'
import { findPicker, pick } from './memberPickerPage'

const [service, zhang] = await startCompany([1001])

const form = '.new-group'
const sees = (text: string) => zhang.page.waitForSelector(`::-p-text(${text})`)

async function openForm() {
  await zhang.page.click('[aria-label="快捷发起"]')
  await (await sees('发起群聊'))!.click()
}

/**
 * Picks the names one after the other and returns once the form has a remove button for the last
 * of them, so the choice has arrived there. It doesn't confirm the form, which leaves room to type
 * a name or to prepare the press. It needs at least one name, as the final wait is built from the
 * last one.
 */
async function begin(...names: string[]) {
  const { page } = zhang
  await openForm()
  await (await page.waitForSelector(`${form} [aria-label="选择成员"]`))!.click()
  const picker = await findPicker(page)
  for (const name of names) {
    // Typing adds to what the field holds: without this the second search would be for 李四王五.
    await picker.$eval('.search', field => ((field as HTMLInputElement).value = ''))
    await picker.type('.search', name)
    await pick(picker, name)
  }
  await (await picker.waitForSelector('button ::-p-text(确定)'))!.click()
  await page.waitForSelector(`${form} [aria-label="移除 ${names.at(-1)}"]`)
}
const confirm = () => zhang.page.click(`${form} .foot .theme-btn`)

it('takes the press that leaves the empty name, though a line appears above what was pressed', async () => {
  await openForm()
  await zhang.page.waitForSelector(`${form} [aria-label="群名称"]:focus`)
  // The delay holds the mouse button for 50 ms. The press takes the focus from the empty name, the
  // complaint then appears and moves what lies below it, and the release must still count as a
  // click.
  await (await sees('协作群'))!.click({ delay: 50 })
  await sees('请填写群名称，不能为空哦')
  await sees('协作群支持跨企业成员')
  await zhang.page.keyboard.press('Escape')
  await zhang.page.waitForSelector(form, { hidden: true })
})

it('makes a group of colleagues, whose name outlives a failure', async () => {
  await begin('李四', '王五')
  await zhang.page.type(`${form} [aria-label="群名称"]`, '发布 <会> & 筹备')
  // Only the first press may fail: the second one goes through with nothing typed in between, so
  // the name must still be in the form.
  service.control.addRule({ path: '/sorrel-ec-link/group/pc/create', status: 503 })
  // The wait starts before the press, so a message that shows only for a moment isn't missed.
  await Promise.all([sees('服务不可用(503)'), confirm()])
  await confirm()
  await zhang.page.waitForSelector(form, { hidden: true })
  await zhang.page.waitForSelector('.chat-pane header ::-p-text(发布 <会> & 筹备)')
  await zhang.page.waitForSelector('.chat-pane header ::-p-text(内部)')
})

it('makes one with a partner from outside, once the phone has confirmed it', async () => {
  const needPopup = { code: 0, data: { needPopup: true } }
  service.control.addRule({ path: '/sorrel-ec-link/group/pc/checkSecurityPopup', body: needPopup })
  await begin('李四', '杨诗涵')
  await sees('协作群支持跨企业成员')
  // the phone answers soon
  await Promise.all([sees('此操作需要在手机'), confirm()])
  // No name was typed, so the header shows the picked members joined by 、.
  await zhang.page.waitForSelector('.chat-pane header ::-p-text(李四、杨诗涵)')
  await zhang.page.waitForSelector('.chat-pane header ::-p-text(协作)')
})

const click = (part: string, text: string) => zhang.page.locator(`${part} ::-p-text(${text})`).click()
const entry = (text: string) => click('.column .row', text)
const path = () =>
  zhang.page.$$eval('.path button', found => found.map(button => button.textContent.trim()).join('/'))
const writesTo = (name: string) => zhang.page.waitForSelector(`.chat-pane header ::-p-text(${name})`)

it('finds a colleague through departments, friends and groups, and comes back to the same place', async () => {
  await click('.main-menu', '通讯录')
  await entry('产品研发部')
  await click('.member-module', '赵六')
  await click('button', '发消息')
  await writesTo('赵六')

  await click('.main-menu', '通讯录')
  // The path is polled because the departments may still be loading when the list comes back.
  await until('the department', async () => (await path()) === '星河科技/产品与技术中心/产品研发部')

  await entry('我的好友')
  await click('.member-module', '赵六')
  await zhang.page.waitForSelector('[role=dialog] ::-p-text(取消好友)')
  await zhang.page.keyboard.press('Escape')

  await entry('项目群')
  await zhang.page.waitForSelector('.group-list-module ::-p-text(数据看板项目)')
  await entry('协作群')
  await click('.group-list-module', '2.0 版本发布')
  await click('.member-module', '赵六')
  await click('button', '发消息')
  await writesTo('赵六')
})

it('says when the service does not answer, and shows people as soon as it does', async () => {
  const recent = '/sorrel-ec-contacts/contacts/user/pc/getRecentUser'
  // The high count keeps the answer failing through repeated requests until the rules are cleared.
  // Nothing is pressed after that, so the people can only come from a request that the page
  // repeats by itself.
  service.control.addRule({ path: recent, times: 99, status: 503 })
  await click('.main-menu', '通讯录')
  await entry('最近聊天')
  await zhang.page.waitForSelector('#rouv ::-p-text(加载失败)')
  service.control.clearRules()
  await zhang.page.waitForSelector('#rouv .member-module ::-p-text(李四)')
  expect(service.control.requests().filter(request => request.path === recent).length).toBeGreaterThan(1)
})
