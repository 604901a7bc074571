import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startService } from '#service'
import { TestClient } from '#service/testing/client'
import { startMember } from './chatPage'

it('shows the service’s pages signed on, and keeps them while the user is elsewhere', async () => {
  const service = await startService()
  const member = new TestClient(service)
  member.cookie = `a00=${service.control.tokens(1001).accessToken}`
  const menu = '/ombra-vortl-portal/navbar/pc/api/v3/pc/menubar/personal/menuitem'
  await member.request('POST', menu, { serviceCode: 'approval' })
  const zhang = await startMember(service.url, 1001)
  await zhang.open('李四')
  const go = (route: string) => zhang.page.evaluate(place => void (location.hash = place), route)
  const press = (name: string) => zhang.page.click(`.main-menu [aria-label="${name}"]`)
  const hosted = (address: string, says = '张三，您好') =>
    until(`the page at ${address}`, async () => {
      const target = zhang.page
        .browser()
        .targets()
        .find(found => found.url().startsWith(service.url + address))
      const page = await target?.asPage()
      const text = await page?.evaluate(() => document.body?.innerText).catch(() => '')
      return page && text?.includes(says) && page
    })

  await press('工作台')
  const workbench = await hosted('/?from=PCClient')
  await workbench.evaluate(() => (document.title = 'mine'))
  await go('/main/workCircle')
  await hosted('/sorrel-ec-feed/')
  // The application's own address follows on the sign-on.
  await press('审批中心')
  await hosted('/static/apps/approval', '暂无内容')
  await press('工作台')
  expect(await workbench.evaluate(() => document.title)).toBe('mine')

  // Its token was good for one sign-on; each load asks for its own.
  await zhang.page.click('[aria-label=重新加载]')
  await until('the workbench to load anew', async () => {
    const page = await hosted('/?from=PCClient')
    return (await page.evaluate(() => document.title).catch(() => 'mine')) === '工作台'
  })

  const again = await hosted('/?from=PCClient')
  await again.evaluate(() => document.querySelector('button')!.click())
  await until('the other space', async () => {
    const tenant = await zhang.page.evaluate(() => korvane.context.getTenantId())
    return tenant === 'lanhai2021'
  })
  await zhang.stop()
  await service.stop()
})
