/*
 * Signs in over HTTP as a browser would and uses the cookie it is given to read and change the
 * member's details. `fetch` keeps no cookies, so the tests pass them on by hand. The steps build
 * on each other, since the changed address serves as the user name at the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../../index'

let service: Service
beforeAll(async () => {
  service = await startService({ conversations: false })
})
afterAll(() => service.stop())

const details = '/rzk-node/platform/details'
const send = async (path: string, { cookie = '', body }: { cookie?: string; body?: object } = {}) => {
  // With a body the request is a POST; without one nothing is spread and `fetch` falls back to
  // GET.
  const request = body && { method: 'POST', body: JSON.stringify(body) }
  const headers = { cookie, 'Content-Type': 'application/json' }
  return fetch(service.url + path, { ...request, headers })
}
const signIn = (username: string, password: string) => send('/sign-in/', { body: { username, password } })

test('a browser knows the member who signed in, who keeps his address up to date', async () => {
  const refused = await signIn('13800001001', 'Xinghe2023')
  expect([await refused.json(), refused.headers.get('set-cookie')]).toMatchObject([
    { code: expect.any(Number) },
    null,
  ])

  const [cookie = ''] = (await signIn('13800001001', 'Xinghe2024')).headers.getSetCookie()
  expect(cookie).toContain('HttpOnly')
  const change = async (email: string) =>
    ((await (await send(details, { cookie, body: { email } })).json()) as { code: number }).code
  // 409 is for an address that belongs to a colleague, 400 for text that is no address.
  expect([await change('lisi@xinghe.example'), await change('nobody')]).toEqual([409, 400])
  expect(await change('zhang.san@xinghe.example')).toBe(0)
  expect(await (await send(details, { cookie })).json()).toMatchObject({
    data: { name: '张三', email: 'zhang.san@xinghe.example' },
  })
  expect((await signIn('zhang.san@xinghe.example', 'Xinghe2024')).headers.getSetCookie()).toHaveLength(1)
})
