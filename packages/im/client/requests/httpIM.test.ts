/*
 * Tests the IM client against a local recorder that keeps each request and replies with whatever
 * `service.answer` returns. `createClient` builds a client with a fake clock and spies for the
 * logger and the expiry hook, so time and log lines can be checked without waiting. A stub
 * replaces the real transport only where the settings handed to it matter. The tests cover what is
 * sent, how replies and failures are handed over, and what is kept out of the logs.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { apiDomains } from '#http/domains'
import { tenantSessionCache } from '#http/tenantSession'
import { connectService, startRecorder } from '#http/testing/recorder'
import { send } from '#http/transport'
import { createHttpIM } from './httpIM'

let service: Awaited<ReturnType<typeof startRecorder>>
beforeAll(async () => void (service = await startRecorder()))
afterAll(() => service.stop())
// The recorder and the domain settings are shared by the tests here, so what one test changes is
// undone before the next.
beforeEach(() => {
  service.requests.length = 0
  service.answer = () => ({ body: { code: 5, data: 1 } })
  connectService(service.url)
  apiDomains.multidata = undefined
})

/**
 * The token is set even without `init`; otherwise a request would fail as too early and never
 * reach the check for the start.
 */
function createClient({ transport = send, isStarted = true } = {}) {
  const clock = new FakeClock()
  const error = vi.fn()
  const log = { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error }
  const onTokenExpired = vi.fn()
  const http = createHttpIM({ transport, sessions: tenantSessionCache, clock, logger: log })
  if (isStarted) http.init({ onTokenExpired })
  http.setToken('im-token')
  return { http, clock, onTokenExpired, error }
}

test('sends the current token and the caller’s headers, and answers with the bare body', async () => {
  const { http } = createClient()
  // The query in the address and `params` are merged, and the undefined `e` is left out. The 5 in
  // the body is not taken for a failure: the body comes back whole.
  expect(await http.post(`${service.url}/a?b=1`, { c: 2 }, { params: { d: 'x y', e: undefined } })).toEqual({
    code: 5,
    data: 1,
  })
  http.setToken('renewed')
  service.answer = () => ({ body: '<html>' })
  expect(await http.put(`${service.url}/b`)).toBe('<html>')
  // The content type decides the encoding, so `{ f: 3 }` goes out as f=3. The caller's
  // Authorization replaces the token although the client spells the header in lower case.
  await http.post(
    `${service.url}/c`,
    { f: 3 },
    { headers: { 'content-type': 'application/x-www-form-urlencoded', Authorization: 'own' } },
  )
  expect(await http.head(`${service.url}/d`)).toHaveProperty('date')

  expect(service.requests).toMatchObject([
    {
      method: 'POST',
      path: '/a',
      query: { b: '1', d: 'x y' },
      body: { c: 2 },
      headers: { authorization: 'im-token', isajax: '1', 'content-type': 'application/json' },
    },
    { method: 'PUT', body: '', headers: { authorization: 'renewed' } },
    { body: 'f=3', headers: { authorization: 'own', 'content-type': 'application/x-www-form-urlencoded' } },
    { method: 'HEAD' },
  ])
})

test('asks nothing before the login, and says that there is no network', async () => {
  const { http } = createClient()
  http.setToken('')
  await expect(http.get(`${service.url}/a`)).rejects.toMatchObject({ code: 'ERR_NETWORK' })
  expect(service.requests).toEqual([])
})

test('sends no cookies', async () => {
  const transport = vi.fn(async () => ({ status: 200, headers: {}, body: '' }))
  await createClient({ transport }).http.get('http://im.test/')
  expect(transport).toHaveBeenCalledWith(expect.objectContaining({ withoutCookies: true, timeout: 30_000 }))
})

test('finds the data centre of a tenant, with the session value of a foreign one', async () => {
  const { http } = createClient()
  apiDomains.multidata = {
    multidataCode: ['center', 'sorrel-ec-base'],
    multidataUrl: { home: `${service.url}/h`, branch: `${service.url}/b` },
  }
  // This one reply serves the lookup of the session value as well as the calls themselves.
  service.answer = () => ({ body: { code: 200, data: { a01: 'branch-session' } } })
  const option = { multiple: true }
  await http.get('http://portal.test/center/x', { option })
  await http.get('http://portal.test/center/x', { option, headers: { tenantId: 'branch' } })
  await http.get(`${service.url}/center/x`)
  // Keeps the three calls under test and leaves out other requests made on their behalf.
  const calls = service.requests.filter(({ path }) => path.endsWith('/x'))
  expect(calls.map(({ path, headers }) => [path, headers.a01])).toEqual([
    ['/h/center/x', undefined],
    ['/b/center/x', 'branch-session'],
    ['/center/x', undefined],
  ])
})

// Each row holds the case, the reply, the expected code, the expected message and the logged line.
// 418 has no message of its own, so it gets the general one with the status added.
test.each([
  ['a failing service', { status: 503 }, 503, '服务不可用(503)', '网络异常'],
  ['an unusual status', { status: 418 }, 418, '操作失败，请稍后重试(418)', '网络异常'],
  ['no answer', undefined, 'ERR_NETWORK', '网络异常，请检查网络', '没有返回内容'],
])('rejects for %s, and logs no secret', async (_, reply, code, message, line) => {
  const { http, error, onTokenExpired } = createClient()
  // Without a reply to give, the request goes to a local port where no server is expected to
  // listen.
  const base = reply ? service.url : 'http://127.0.0.1:9'
  if (reply) service.answer = () => reply
  // The "&" directly after the "?" checks that a secret is found there, too, while `userId` has to
  // survive.
  const address = `${base}/a?&token=secret1&userId=7&accessToken=secret2&sessionId=secret3`
  const failure = await http.get(address).catch((cause: unknown) => cause)
  expect(failure).toMatchObject({ code, message, response: { message } })
  expect(error.mock.calls).toEqual([[expect.objectContaining({ message: line })]])
  expect(JSON.stringify([failure, error.mock.calls])).not.toContain('secret')
  expect(JSON.stringify(error.mock.calls)).toContain('userId=7')
  expect(onTokenExpired).not.toHaveBeenCalled()
})

test('asks for a new token once, however many requests are refused, and again 10 s later', async () => {
  const { http, clock, onTokenExpired } = createClient()
  service.answer = () => ({ status: 401 })
  // Each of the ten requests rejects, so `Promise.all` would stop at the first.
  await Promise.allSettled(Array.from({ length: 10 }, () => http.get(service.url)))
  expect(onTokenExpired).toHaveBeenCalledTimes(1)
  // No further request is made: the refusals held back during the pause lead to one more call when
  // it ends.
  clock.advance(10_000)
  expect(onTokenExpired).toHaveBeenCalledTimes(2)
})

test('refuses what it cannot send, and hands over no reply before its start', async () => {
  const { http } = createClient()
  await expect(http.request('patch', `${service.url}/a?token=secret`)).rejects.toThrow(
    `utils-httpIM ${service.url}/a?token= 暂未支持 patch`,
  )
  expect(service.requests).toHaveLength(0)
  // Here the request does go out; only its reply is withheld.
  await expect(createClient({ isStarted: false }).http.get(service.url)).rejects.toThrow(
    '请调用 httpIM.init(..) 函数进行初始化！',
  )
})
