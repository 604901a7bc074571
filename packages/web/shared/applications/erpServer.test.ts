import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { connectService, startRecorder } from '#http/testing/recorder'
import { signInToErp } from './erpServer'

const service = await startRecorder(() => ({
  body: { code: 0, data: { rqUrl: 'http://erp.example', account: 'lisi' } },
}))
afterAll(() => service.stop())

const sendLarge = vi.fn()
beforeEach(() => {
  connectService(service.url, { member_id: '1001', qz_id: '7', tenant_id: 'home', token: 'T' })
  Object.assign(globalThis, { korvane: { sendLarge } })
})

it.each([
  [200, '{"ssokey":"K"}', { ssoKey: 'K', bareKey: '' }],
  [200, 'K1\n', { ssoKey: '', bareKey: 'K1' }],
  [200, '"K1"', { ssoKey: '', bareKey: 'K1' }],
  [200, '{"code":500}', { ssoKey: '', bareKey: '' }],
  [200, '<html>登录</html>', { ssoKey: '', bareKey: '' }],
  [500, 'K', undefined],
])('reads the key of the ERP server: %i %s', async (status, body, keys) => {
  sendLarge.mockResolvedValue({ status, headers: '', body })
  const visit = await signInToErp('/service?userCode=')
  expect(visit).toEqual(keys && { rqUrl: 'http://erp.example', ...keys })
  expect(sendLarge.mock.lastCall?.[0]).toMatchObject({
    url: 'http://erp.example/service?userCode=lisi',
    headers: {},
  })
})
