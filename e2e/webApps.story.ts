import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startService } from '#service'
import { startMember } from './chatPage'

it('shows the service’s pages signed on, and keeps them while the user is elsewhere', async () => {
  const service = await startService()
  const zhang = await startMember(service.url, 1001)
  await zhang.open('李四')
  const go = (route: string) => zhang.page.evaluate(place => void (location.hash = place), route)
  const hosted = (address: string) =>
    until(`the page at ${address}`, async () => {
      const target = zhang.page
        .browser()
        .targets()
        .find(found => found.url().startsWith(service.url + address))
      const page = await target?.asPage()
      const text = await page?.evaluate(() => document.body?.innerText).catch(() => '')
      return page && text?.includes('张三，您好') && page
    })

  await go('/main/webSide')
  const workbench = await hosted('/?from=PCClient')
  await workbench.evaluate(() => (document.title = 'mine'))
  await go('/main/workCircle')
  await hosted('/sorrel-ec-feed/')
  await go('/main/webSide')
  expect(await workbench.evaluate(() => document.title)).toBe('mine')

  // Its token was good for one sign-on; each load asks for its own.
  await zhang.page.click('[aria-label=重新加载]')
  await until('the workbench to load anew', async () => {
    const page = await hosted('/?from=PCClient')
    return (await page.evaluate(() => document.title).catch(() => 'mine')) === '工作台'
  })
  await zhang.stop()
  await service.stop()
})
