import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import { type Service, startService } from '#service'
import { startClient } from './client'

let service: Service
let client: Awaited<ReturnType<typeof startClient>>
beforeAll(async () => {
  service = await startService({ conversations: false })
  client = await startClient({ service: service.url })
})
afterAll(async () => {
  await client?.stop()
  await service?.stop()
})

/** What went wrong in the pages and was not handled there. */
function failures() {
  const read = (name: string) => {
    const file = join(client.profile, 'log', name)
    return existsSync(file) ? readFileSync(file, 'utf8') : ''
  }
  return read('unhandle.log') + (read('web.log').match(/.*页面\S+(异常|失败).*/g) ?? []).join('\n')
}

it('opens with the page where users sign in', async () => {
  const page = await client.page('index.html')
  await page.waitForFunction(() => location.hash === '#/login' && document.body.innerText.includes('登录'))
  expect(failures()).toBe('')
})

it('opens every window beside the main one', async () => {
  const main = await client.page('index.html')
  const windows = {
    'screen-cast.html': BrowserType.CastWindow,
    'preview-image.html#preview': BrowserType.ImageWindow,
    'preview-video.html': BrowserType.VideoWindow,
    'browser.html#/browser': BrowserType.TabBrowserWindow,
    'notification.html': BrowserType.NotificationWindow,
  }
  for (const [address, kind] of Object.entries(windows)) {
    await main.evaluate(type => korvane.invoke('browser.createWindow', type), kind)
    const page = await client.page(address)
    // The one for notices draws nothing until one comes, but its program runs.
    await page.waitForFunction(
      isEmpty => {
        const root = document.querySelector('#app')
        const isDrawn = isEmpty || root?.childElementCount
        return root && '__vue_app__' in root && isDrawn && root.clientHeight === innerHeight
      },
      {},
      kind === BrowserType.NotificationWindow,
    )
  }
  expect(failures()).toBe('')
})
