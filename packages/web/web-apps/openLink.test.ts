import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { fakeShell } from '#common/testing/fakeShell'
import { serviceApi } from '#http'
import { connectStore, useUserStore } from '#web/base'
import { openLink } from './openLink'

/** What the system's own programs are given. */
function hearOpened() {
  const opened: string[] = []
  const { korvane } = fakeShell({
    'shell-openExternal': ({ url }) => {
      opened.push(url)
      return { ok: true, via: 'default' }
    },
  })
  vi.stubGlobal('korvane', korvane)
  return opened
}

it('opens addresses in the user’s browser, and the page that warns of those that the service doubts', async () => {
  const opened = hearOpened()
  setActivePinia(createPinia())
  connectStore()
  const ask = vi.spyOn(serviceApi.pile, 'checkURLSafe').mockResolvedValue('black')
  vi.spyOn(serviceApi.pile, 'wrapperdUrl').mockImplementation((url, verdict) => `${verdict} ${url}`)

  await openLink({ url: ' www.a.cn/b ' })
  useUserStore().update_user_setting({ securityInspection: 1 })
  await openLink({ url: 'mailto:a@b.cn', safeCheck: true })
  await openLink({ url: 'https://a.cn' })
  expect(ask).not.toHaveBeenCalled()
  await openLink({ url: 'https://a.cn', safeCheck: true })
  ask.mockResolvedValue('white')
  await openLink({ url: 'https://a.cn', safeCheck: true })
  expect(opened).toEqual([
    'https://www.a.cn/b',
    'mailto:a@b.cn',
    'https://a.cn',
    'black https://a.cn',
    'https://a.cn',
  ])
})

it('starts other programs only where the application service has named them, and files never', async () => {
  const opened = hearOpened()
  const programs = ['search-ms:query=x', ' MS-MSDT:/id', 'vexlo://start', 'file:///usr/bin/xterm']
  for (const use of ['systemBrowser', 'internalBrowser'] as const) {
    for (const url of programs) await openLink({ url, use })
  }
  expect(opened).toEqual([])
  expect(document.body.textContent).toContain('此链接不能打开其他程序')
  for (const url of programs) await openLink({ url, startsProgram: true })
  expect(opened).toEqual(['search-ms:query=x', 'MS-MSDT:/id', 'vexlo://start'])
})

it('says that an address which no browser opens lies on the clipboard', async () => {
  const { korvane } = fakeShell({ 'shell-openExternal': () => ({ ok: false, via: 'clipboard' }) })
  vi.stubGlobal('korvane', korvane)
  await openLink({ url: 'https://a.cn', use: 'systemBrowser' })
  await expect.poll(() => document.body.textContent).toContain('已复制到剪贴板')
})
