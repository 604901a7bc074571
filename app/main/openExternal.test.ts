import { expect, it, vi } from 'vitest'
import { defaultSettings } from '#constant/deploymentSettings'
import type { Shell } from '#main/types'
import { openExternalSafe } from './openExternal'

const portal = 'https://portal.firm.example'
const shellWith = (desktop: object, logger: object) =>
  ({
    runtime: { desktop },
    loggers: { logger },
    getLang: (text: string) => text,
    deployment: defaultSettings(),
    ctx: {
      userInfo: { token: 'MINE' },
      appDomains: { dovHost: portal, vltSsoHost: 'https://sso.firm.example' },
      apiDomains: {},
    },
  }) as unknown as Shell

it('opens a web page in another browser when the user’s own does not start', async () => {
  const files = { openExternal: async () => false, openElsewhere: async () => 'Firefox' }
  const shell = shellWith({ files }, { error: vi.fn(), info: vi.fn() })
  const opened = openExternalSafe(shell, 'https://a.example')
  expect(await opened).toEqual({ ok: true, via: 'Firefox' })
})

const encoded = encodeURIComponent
const page = `${portal}/report?id=7&name=%E5%91%A8`

it.each([
  ['a page elsewhere, as it is', 'https://a.example/x?token=share', 'https://a.example/x?token=share'],
  [
    'a page behind the portal’s sign-on',
    `${portal}/sorrel-ec-base/login/pc/forward?vltTempToken=SECRET&service=${encoded(page)}`,
    page,
  ],
  [
    'a page behind both sign-ons',
    `https://sso.firm.example/cas/login?token=SECRET&service=${encoded(`${portal}/login?tenantId=1&service=${encoded(page)}`)}`,
    page,
  ],
  [
    'a page that got the user’s tokens',
    `${portal}/a?vltAccessToken=SECRET#/b?token=SECRET&c=1`,
    `${portal}/a#/b?c=1`,
  ],
  ['an application that got them', 'https://app.example/?t=MINE&c=1', 'https://app.example/?c=1'],
  ['an address of mail', 'mailto:li@firm.example', 'mailto:li@firm.example'],
  ['no link of another program', 'vexlo://sso:SECRET', undefined],
])('copies %s, when nothing opens it, and logs no secret', async (_what, url, copied) => {
  const [write, show, error] = [vi.fn(async () => {}), vi.fn(), vi.fn()]
  const desktop = {
    files: { openExternal: async () => false },
    clipboard: { write },
    notifications: { show },
  }
  const opened = await openExternalSafe(shellWith(desktop, { error, warn: error }), url)
  expect(opened).toEqual({ ok: false, via: copied ? 'clipboard' : 'none' })
  expect(write.mock.calls).toEqual(copied ? [[{ text: copied }]] : [])
  expect(show).toHaveBeenCalledTimes(copied ? 1 : 0)
  expect(JSON.stringify(error.mock.calls)).not.toContain('SECRET')
})

it('says nothing of a copy that the clipboard did not take', async () => {
  const show = vi.fn()
  const desktop = {
    files: { openExternal: async () => false },
    clipboard: { write: () => Promise.reject(new Error('no clipboard')) },
    notifications: { show },
  }
  const opened = openExternalSafe(shellWith(desktop, { error: vi.fn() }), 'https://a.example')
  expect(await opened).toEqual({ ok: false, via: 'none' })
  expect(show).not.toHaveBeenCalled()
})
