import { afterAll, beforeAll, expect, it } from 'vitest'
import { deploymentSettings } from '#common/deployment'
import { fakeShell } from '#common/testing/fakeShell'
import { type Service, startService } from '#service'
import { mobileOf, samplePassword } from '#service/company/seed'
import { setAuthCookies } from './authCookies'
import { call } from './call'
import { getClientInfo } from './clientInfo'
import { hybridEncrypt } from './hybridEncrypt'
import { rsaEncrypt } from './rsa'
import { isError } from './serviceError'
import { connectService } from './testing/recorder'

let service: Service

beforeAll(async () => {
  service = await startService()
  Object.assign(deploymentSettings, service.settings)
  connectService(service.url, {})
})
afterAll(() => service.stop())

async function login(password: string) {
  const { identityPublicKey, devicePublicKey } = deploymentSettings
  const { data, encryptedKey, decrypt } = hybridEncrypt([mobileOf(1001)], identityPublicKey)
  const reply = await call.post<{ baseUserInfo: { userMobile: string } }>(
    '/sorrel-ec-base/login/pc/login/passwordLogin',
    {
      username: data[0],
      key: encryptedKey,
      password: rsaEncrypt(password, devicePublicKey),
      encryptDeviceId: rsaEncrypt('aa:bb:cc:dd:ee:ff', devicePublicKey),
      countryCode: '86',
      isAutoLogin: false,
      pwdRuleFlag: true,
    },
    { signed: true },
  )
  return isError(reply) ? reply.response.message : decrypt(reply.baseUserInfo.userMobile)
}

it('signs in with a signed request whose secrets the service alone can read', async () => {
  expect(await login(samplePassword)).toBe(mobileOf(1001))
  expect(await login('wrong')).not.toBe(mobileOf(1001))
  deploymentSettings.signSuffix += '!'
  expect(await login(samplePassword)).toBe('签名校验失败')
})

it('gives the session’s cookies to every host of the service', async () => {
  const shell = fakeShell({ 'set-cookie': () => ({ success: true }) })
  const set = (reply: Parameters<typeof setAuthCookies>[0]) =>
    setAuthCookies(reply, 'persist:webview', shell.korvane.invoke)
  connectService('https://portal.example.com')

  await set({ vltAccessToken: 'v' })
  expect(shell.calls).toEqual([])
  await set({ hostList: ['.example.com', 'other.cn'], vltAccessToken: 'old', vltAccessTokenVersion: 'v' })
  await set({ hostList: [], a00info: { a00: 1, defaultLocale: 'en_US', other: null } })
  const cookie = (name: string, value: string, domain: string) => ({
    name,
    value,
    url: `https://${domain}`,
    domain,
    httpOnly: name === 'a00',
  })
  expect(shell.calls.map(({ args }) => args[0])).toEqual([
    {
      partition: 'persist:webview',
      cookies: [cookie('vlt_access_token', 'v', 'example.com'), cookie('vlt_access_token', 'v', 'other.cn')],
    },
    {
      partition: 'persist:webview',
      cookies: [cookie('a00', '1', 'example.com'), cookie('defaultLocale', 'en_US', 'example.com')],
    },
  ])
})

it('names the computer, and keeps the name that it made up', async () => {
  const invoke = fakeShell({
    'get-client-info': () => ({ mac: '', hostname: 'h'.repeat(60), osversion: '12', osname: 'Linux' }),
  }).korvane.invoke
  // a shell that does not answer leaves nothing behind
  expect((await getClientInfo(fakeShell().korvane.invoke)).hostname).toBe('')
  const [first, second] = await Promise.all([getClientInfo(invoke), getClientInfo(invoke)])
  expect(second).toEqual(first)
  expect(first).toMatchObject({ hostname: 'h'.repeat(50), osversion: '12' })
  expect(first.mac).toMatch(/^[\da-f-]{36}$/)
  expect(await getClientInfo(fakeShell().korvane.invoke)).toEqual(first)
})
