import { expect, it, vi } from 'vitest'
import { type Shell } from '#main/types'
import { openExternalSafe } from './openExternal'

const shellWith = (desktop: object, logger: object) =>
  ({ runtime: { desktop }, loggers: { logger }, getLang: (text: string) => text }) as unknown as Shell

it('opens a web page in another browser when the user’s own does not start', async () => {
  const files = { openExternal: async () => false, openElsewhere: async () => 'Firefox' }
  const shell = shellWith({ files }, { error: vi.fn(), info: vi.fn() })
  const opened = openExternalSafe(shell, 'https://a.example')
  expect(await opened).toEqual({ ok: true, via: 'Firefox' })
})

it.each([
  ['https://a.example/x?token=SECRET', 'clipboard', 1],
  ['vexlo://sso:SECRET', 'none', 0],
])('copies web pages alone when nothing opens them, and logs no secret: %s', async (url, via, copies) => {
  const [write, show, error] = [vi.fn(async () => {}), vi.fn(), vi.fn()]
  const desktop = {
    files: { openExternal: async () => false },
    clipboard: { write },
    notifications: { show },
  }
  expect(await openExternalSafe(shellWith(desktop, { error }), url)).toEqual({ ok: false, via })
  expect([write, show].map(({ mock }) => mock.calls.length)).toEqual([copies, copies])
  expect(JSON.stringify(error.mock.calls)).not.toContain('SECRET')
})
