import { expect, test } from 'vitest'
import { ProtocolError } from '#runtime/browser/connection'
import { BrowserSession } from '#runtime/requests/session'

test('clears the cookies through another page when the first one closes meanwhile', async () => {
  const cookies = new Set(['user', 'token'])
  const pages = new Map<number, object>()
  const core = { pages, windows: { anyPage: () => Promise.resolve({}) } }
  const session = new BrowserSession(core as never, 'persist:web')

  const addPage = (id: number, send: (method: string, cookie: { name: string }) => unknown) =>
    pages.set(id, {
      session,
      isAttached: true,
      heldFrames: { channel: { send: async (...command: [string, { name: string }]) => send(...command) } },
    })
  addPage(1, method => {
    pages.delete(1)
    throw new ProtocolError(`${method}: Session with given id not found.`)
  })
  addPage(2, (method, cookie) =>
    method === 'Network.getAllCookies'
      ? { cookies: [...cookies].map(name => ({ name })) }
      : cookies.delete(cookie.name),
  )

  await session.cookies.clear()
  expect([...cookies]).toEqual([])
})
