import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { deploymentSettings } from '#common/deployment'
import { type Service, startService } from '#service'
import { mobileOf, samplePassword } from '#service/company/seed'
import { storedValues } from '#common/storage'
import { login } from './login'
import { noticeOf } from './loginRecords'
import { isError } from './serviceError'
import { connectService, startRecorder } from './testing/recorder'

let service: Service
let recorder: Awaited<ReturnType<typeof startRecorder>>

beforeAll(async () => {
  service = await startService({ conversations: false })
  recorder = await startRecorder()
  Object.assign(deploymentSettings, service.settings)
  storedValues.clientInfo({ mac: 'aa:bb:cc', hostname: 'desk', osversion: '12', osname: 'Linux' })
})
afterAll(() => Promise.all([service.stop(), recorder.stop()]))
beforeEach(() => {
  service.control.forgetRequests()
  recorder.requests.length = 0
  recorder.answer = () => ({ body: { code: 0, data: {} } })
  connectService(service.url, {})
})

const account = (id: number, password = samplePassword) => ({
  username: mobileOf(id),
  password,
  countryCode: '86',
  isAutoLogin: false,
})

it('signs in by every proof, and reads the sealed number of a user who was never here', async () => {
  const { accessToken } = service.control.tokens(1001)
  const sent = await login.sendMobileVerifyCode({ username: mobileOf(1001), countryCode: '86', type: '1' })
  const sessid = isError(sent) ? '' : sent.sessionId
  const verifCode = service.control.codes().at(-1)!.code
  const qr = await login.getQRTmpCode()
  const qrCode = isError(qr) ? '' : qr.ecTmpCode
  service.control.confirmQr(1001, qrCode)

  const replies = await Promise.all([
    login.passwordLogin(account(1001)),
    login.verifCodeLogin({ username: mobileOf(1001), verifCode, sessid, isAutoLogin: false }),
    login.autoLogin({ accessToken }),
    login.qrCodeLogin({ qrCode, isAutoLogin: false }),
    login.shortTokenLogin({ shortVltAccessToken: service.control.linkToken(1001) }),
    login.ssoLogin({ shortVltAccessToken: service.control.linkToken(1001) }),
  ])
  expect(replies.map(reply => (isError(reply) ? reply.message : reply.baseUserInfo?.userMobile))).toEqual(
    Array(6).fill(mobileOf(1001)),
  )
})

it('leads to the page for a new password when the old one has become too weak', async () => {
  service.control.changeMember(3001, { password: 'weak' })
  const refusal = await login.passwordLogin(account(3001, 'weak'))
  expect(refusal).toMatchObject({ code: -1 })
  expect(noticeOf(refusal)?.button?.[0]).toMatchObject({
    isMain: true,
    type: 'link',
    url: `${service.url}/sorrel-ec-base/login/pc/toResetPwd`,
  })
  // the service's own words, as long as the password keeps the rules
  service.control.changeMember(3001, { password: samplePassword })
  service.control.addRule({
    path: '/sorrel-ec-base/login/pc/login/passwordLogin',
    body: { code: 1031010500032, message: '已过期' },
  })
  expect(await login.passwordLogin(account(3001))).toMatchObject({ code: 1031010500032, message: '已过期' })
})

it.each([
  [{ a: '/^.{4}$/', b: '/[a-z]/' }, true],
  [{ a: '^.{4}$', b: '/[A-Z]/' }, false],
  [{ a: '/(/', b: '/[A-Z]/' }, true],
  [undefined, true],
])('tells whether the password keeps the rules %j', async (pswRuleMap, kept) => {
  recorder.answer = ({ path }) =>
    path.endsWith('getVltPwdRule') && !pswRuleMap
      ? { status: 500 }
      : { body: { code: 0, data: { pswRuleMap } } }
  connectService(recorder.url, {})
  await login.passwordLogin(account(1001, 'abcd'))
  expect(recorder.requests.at(-1)?.body).toMatchObject({ pwdRuleFlag: kept })
})

it('can be given up while the service is silent, and waits for no rule of passwords then', async () => {
  recorder.answer = () => ({ delay: 60_000 })
  connectService(recorder.url, {})
  const giveUp = new AbortController()
  const answer = login.passwordLogin(account(1001), giveUp.signal)
  await vi.waitFor(() => expect(recorder.requests).toHaveLength(1))
  giveUp.abort()
  expect(await answer).toMatchObject({ code: 'ERR_CANCELED' })
  expect(recorder.requests).toHaveLength(1)
})

it('names the second factor where the code or the switch belongs to one', async () => {
  connectService(recorder.url, { member_id: '1', token: 'session', tenant_id: 'home' })
  const code = { username: '138', countryCode: '86', doubleToken: 'T', doubleType: 'SWITCH' as const }
  await login.sendMobileVerifyCode({ ...code, type: '1' })
  await login.sendMobileVerifyCode({ ...code, type: '9' })
  const space = { id: 7, tenantId: 'other' }
  const proof = { currentDoubleLoginType: 'TFA_WAY_MFA', doubleToken: 'T', mfaCode: '1' }
  await login.doubleFactorVerify(proof, { doubleType: 'SWITCH', qzInfo: space })
  await login.doubleFactorVerify(proof, { doubleType: 'LOGIN' })

  const [plain, second, change, signIn] = recorder.requests
  expect(plain?.body).not.toHaveProperty('doubleToken')
  expect(second?.body).toMatchObject({ doubleToken: 'T', doubleType: 'SWITCH' })
  expect(change).toMatchObject({
    path: '/sorrel-ec-base/tenant/pc/qz/doubleFactorSwitch',
    query: { accessToken: 'session' },
    body: { qzId: 7, identity: 'other', mfaCode: '1' },
  })
  expect(signIn?.path).toBe('/sorrel-ec-base/login/pc/login/doubleFactorLogin')
  expect(signIn?.body).not.toHaveProperty('identity')
})

it('answers what cannot be sent, and what is no answer, with an error object', async () => {
  expect(await login.passwordLogin(account(1001, 'x'.repeat(54)))).toMatchObject({ code: 'NOT_SEALED' })
  expect(service.control.requests()).toEqual([])

  recorder.answer = () => ({ body: { code: 0 } })
  connectService(recorder.url, {})
  expect(await login.shortTokenLogin({ shortVltAccessToken: 'x' })).toMatchObject({ code: 'NO_DATA' })
  connectService('http://127.0.0.1:9', {})
  const failed = await login.passwordLogin(account(1001))
  expect(isError(failed) && failed.response).toMatchObject({
    code: 'ERR_NETWORK',
    message: '网络异常，请检查网络',
  })
})
