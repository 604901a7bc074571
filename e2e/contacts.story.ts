import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startCompany } from './company'

const [service, zhang] = await startCompany([1001])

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
  service.control.addRule({ path: recent, times: 99, status: 503 })
  await click('.main-menu', '通讯录')
  await entry('最近聊天')
  await zhang.page.waitForSelector('#rouv ::-p-text(加载失败)')
  service.control.clearRules()
  await zhang.page.waitForSelector('#rouv .member-module ::-p-text(李四)')
  expect(service.control.requests().filter(request => request.path === recent).length).toBeGreaterThan(1)
})
