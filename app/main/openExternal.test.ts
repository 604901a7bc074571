import { expect, it, vi } from 'vitest'
import { type Logger } from '#main/types'
import { type Desktop } from '#runtime/types'
import { openExternalSafe } from './openExternal'

it('opens a web page in another browser when the user’s own does not start', async () => {
  const files = { openExternal: async () => false, openElsewhere: async () => 'Firefox' }
  const logger = { error: vi.fn(), info: vi.fn() } as unknown as Logger
  const opened = openExternalSafe({ files } as unknown as Desktop, logger, 'https://a.example')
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
  const logger = { error } as unknown as Logger
  expect(await openExternalSafe(desktop as unknown as Desktop, logger, url)).toEqual({ ok: false, via })
  expect([write, show].map(({ mock }) => mock.calls.length)).toEqual([copies, copies])
  expect(JSON.stringify(error.mock.calls)).not.toContain('SECRET')
})
