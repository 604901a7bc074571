import { expect, it } from 'vitest'
import { isSent, readSetCookie } from '#runtime/requests/cookies'

it.each([
  ['its own host', {}, 'http://im.example/any', true],
  ['a host below, for that host alone', {}, 'http://a.im.example/', false],
  ['a host below, for a whole domain', { domain: '.im.example' }, 'http://a.im.example/', true],
  ['a host that only ends alike', { domain: '.im.example' }, 'http://notim.example/', false],
  ['a path below', { path: '/api' }, 'http://im.example/api/x', true],
  ['a path that only begins alike', { path: '/api' }, 'http://im.example/apis', false],
  ['an open connection, when it is a secure one', { secure: true }, 'http://im.example/', false],
  ['this computer by a name', { domain: '.localhost', secure: true }, 'http://im.localhost/', true],
])('sends a cookie to %s', (_where, change, url, sent) => {
  const cookie = { name: 'a', value: 'b', domain: 'im.example', path: '/', secure: false, httpOnly: false }
  expect(isSent({ ...cookie, ...change }, new URL(url))).toBe(sent)
})

it.each([
  [
    'id=a=b; Path=/api; HttpOnly; Secure; SameSite=none',
    { value: 'a=b', path: '/api', httpOnly: true, secure: true, sameSite: 'None' },
  ],
  ['id=; Max-Age=0', { value: '', expires: expect.closeTo(Date.now() / 1000, -2) }],
  ['id=1; Expires=Thu, 01 Jan 1970 00:00:00 GMT', { expires: 1 }],
  ['id=1; Domain=example.com', { domain: '.example.com' }],
  ['id=1; Domain=elsewhere.com', undefined],
  ['id=1; Domain=com', undefined],
  ['no cookie', undefined],
])('reads the cookie "%s" of an answer', (line, expected) => {
  const cookie = readSetCookie(line, 'https://im.example.com/login')
  if (expected) expect(cookie).toMatchObject({ name: 'id', ...expected })
  else expect(cookie).toBeUndefined()
})
