import { expect, it } from 'vitest'
import { ServiceError } from '#http'
import { isUnreachable } from './outcome'

it.each([
  ['no answer', {}, true],
  ['a proxy that cannot reach it', { status: 502 }, true],
  ['a limit of requests', { status: 429 }, true],
  ['such a limit in its own words', { status: 200, code: 429 }, true],
  ['a busy service', { status: 200, code: 1031010500900, message: '系统繁忙，请稍后再试' }, true],
  [
    'a token that has run out',
    { status: 200, code: 1031010500005, message: '登录已过期，请重新登录' },
    false,
  ],
  ['a locked account', { status: 200, code: 1031010500004, message: '账号已锁定，请稍后再试' }, false],
  ['no right', { status: 401 }, false],
  ['a refusal of the service', { status: 403, data: { message: '授权失败' } }, false],
  ['a gateway that lets nobody through', { status: 403, data: '<!DOCTYPE html><h1>VPN?</h1>' }, true],
])('tells a refusal of the member from what passes by itself: %s', (_name, response, passes) => {
  const { status = 'ERR_NETWORK', message = '' } = { ...response } as { status?: number; message?: string }
  expect(isUnreachable(new ServiceError({ code: status, message, response }))).toBe(passes)
})
