import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { type Service, startService } from '#service'
import { mobileOf } from '#service/company/seed'
import { startClient } from './client'
import { loginPage } from './loginPage'

const home = { name: '星河科技', tenantId: 'xinghe2019' }
const other = { name: '蓝海创新', tenantId: 'lanhai2021' }

let service: Service
let client: Awaited<ReturnType<typeof startClient>>
let page: Page
let user: ReturnType<typeof loginPage>

beforeAll(async () => {
  service = await startService({ conversations: false, host: 'portal.xinghe.localhost' })
  // Only browsers know names below localhost.
  client = await startClient({ service: `http://127.0.0.1:${new URL(service.url).port}` })
  page = await client.page('index.html')
  user = loginPage(page)
  await user.signIn(mobileOf(1001))
  await user.agree()
  await user.opens('/main')
})
afterAll(async () => {
  await client?.stop()
  await service?.stop()
})

async function choose({ name }: typeof home) {
  await page.locator('.nav-user-avatar').click()
  await page.locator('::-p-text(当前企业)').click()
  await page.locator(`.space-list ::-p-text(${name})`).click()
}

const newestSettings = () =>
  service.control.requests().findLast(({ path }) => path.endsWith('/tenantSetting'))

/** The shell knows the new tenant, and what the page asks now is asked for it. */
async function worksFor({ tenantId }: typeof home) {
  await until(`work for ${tenantId}`, () =>
    page.evaluate(async wanted => (await korvane.context.getTenantId()) === wanted, tenantId),
  )
  await until(`the settings of ${tenantId}`, () => newestSettings()?.headers.tenantid === tenantId)
  // They are for the company's whole domain.
  expect(newestSettings()?.headers.cookie).toContain('vlt_access_token=')
}

it('works for another company after a switch, also when the page starts anew', async () => {
  await choose(other)
  await worksFor(other)
  service.control.message({ from: 2004, to: 1001, content: '这边也找得到你' })
  await user.says('这边也找得到你')
  await user.reload()
  await user.opens('/main')
  await worksFor(other)
})

it('asks for the second factor of who needs one', async () => {
  service.control.changeMember(1001, { secondFactor: true })
  await choose(home)
  await user.says('本次登录需要进行双因子认证')
  await user.press('确定')
  await user.press('MFA')
  await user.field('录入六位数MFA码').fill(service.control.secondFactor()!.code)
  await user.press('登录')
  await worksFor(home)
})
