import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { mobileOf, samplePassword } from '../../company/seed'
import { type Service, startService } from '../../index'
import { TestClient } from '../../testing/client'

const base = '/sorrel-ec-base'
const login = `${base}/login/pc/login`

let service: Service
let client: TestClient
beforeAll(async () => {
  service = await startService()
})
beforeEach(() => {
  client = new TestClient(service)
})
afterAll(() => service.stop())

const data = <T>(reply: Record<string, unknown>) => {
  expect(reply).toMatchObject({ code: 0 })
  return reply.data as T
}
const lastCode = () => service.control.codes().at(-1)?.code

interface LoginReply {
  accessTokenDto: { accessToken: string }
  baseUserInfo: { memberId: number }
  errorCode?: number
}

async function requestCode(type: string, mobile: string, more = {}) {
  const reply = await client.post(`${base}/nluser/pc/mobileVerifyCodeNew`, {
    ...client.sealFields({ phone: mobile }).fields,
    countryCode: '86',
    type,
    ...more,
  })
  return data<{ sessionId: string }>(reply).sessionId
}

test('a verification code signs in once, and only whom it was sent to', async () => {
  const sessid = await requestCode('1', mobileOf(1001))
  const verifCode = lastCode()
  const signIn = (username: string, code = verifCode) =>
    client.post(`${login}/verifCodeLogin`, {
      ...client.sealFields({ username }).fields,
      sessid,
      verifCode: code,
      encryptDeviceId: client.sealForDevice(client.device),
    })
  expect(await signIn(mobileOf(2001))).toMatchObject({ code: 1031010500006 })
  expect(await signIn(mobileOf(1001), 'x')).toMatchObject({ code: 1031010500006 })
  expect(data<LoginReply>(await signIn(mobileOf(1001))).baseUserInfo.memberId).toBe(1001)
  expect(await signIn(mobileOf(1001))).toMatchObject({ code: 1031010500006 })
})

test('a QR code signs in after it was confirmed on the phone', async () => {
  const { ecTmpCode } = data<{ ecTmpCode: string }>(await client.post(`${login}/getQRTmpCode`))
  const { qrCodeUrl } = data<{ qrCodeUrl: string }>(await client.post(`${login}/getQRCodeUrl/${ecTmpCode}`))
  const check = () => client.request('POST', `${login}/pcCheckQRCodeNew`, { ecTmpCode })
  expect(await check()).toMatchObject({ code: 1031010500013 })
  expect(await client.post(`${login}/ecQRLogin`, { qrCode: ecTmpCode })).toMatchObject({
    code: 1031010500013,
  })

  expect(await (await fetch(qrCodeUrl)).text()).toContain('扫码登录确认')
  await client.request('POST', '/phone/qr', { username: 'lisi', password: samplePassword, code: ecTmpCode })
  expect(await check()).toMatchObject({ code: 0 })
  const reply = await client.post(`${login}/ecQRLogin`, { qrCode: ecTmpCode })
  expect(data<LoginReply>(reply).baseUserInfo.memberId).toBe(2001)
})

test('a saved token signs in until its session is closed', async () => {
  const { accessToken } = service.control.tokens(1001)
  const automatic = () => client.post(`${login}/autoLogin`, { deviceName: 'desk' }, { accessToken })
  expect(data<LoginReply>(await automatic()).baseUserInfo.memberId).toBe(1001)
  // into the space that he was in last
  const query = { accessToken, qzId: '810002' }
  await client.request('GET', client.address(`${base}/tenant/pc/qz/info/switchSpace`, query, query))
  expect(data(await automatic())).toMatchObject({ qzBaseDTO: { qzId: 810002 } })
  await client.post(`${login}/out`, { deviceName: 'desk' }, { accessToken })
  expect(await automatic()).toMatchObject({ code: 1031010500005 })
})

test('a link token and single sign-on sign in once', async () => {
  const shortVltAccessToken = service.control.linkToken(2002)
  const byLink = () => client.post(`${login}/shortTokenLogin`, { shortVltAccessToken, deviceId: 'x' })
  expect(data<LoginReply>(await byLink()).baseUserInfo.memberId).toBe(2002)
  expect(await byLink()).toMatchObject({ code: 1031010500005 })

  const params = data<object>(
    await client.request('POST', '/phone/sso', { username: 'zhaoliu', password: samplePassword }),
  )
  const path = client.address(`${base}/login/mobile/login/ssoLogin`)
  const reply = await client.request('POST', path, { ...params, deviceId: 'x' })
  expect(data<LoginReply>(reply).baseUserInfo.memberId).toBe(2003)
})

test('a forgotten password is set anew with a code, and ends every session', async () => {
  const page = await fetch(`${service.url}${base}/login/pc/toResetPwd`)
  expect(await page.text()).toContain('重置密码')
  const { accessToken } = service.control.tokens(3005)
  const mobile = mobileOf(3005)
  const { sessionId } = data<{ sessionId: string }>(
    await client.request('POST', '/phone/code', { username: mobile }),
  )
  const reset = (password: string, code = lastCode()) =>
    client.request('POST', '/phone/reset', { username: mobile, sessionId, code, password })
  expect(await reset('short')).toMatchObject({ code: 2 })
  expect(await reset('NewPass123', 'x')).toMatchObject({ code: 1031010500006 })
  expect(await reset('NewPass123')).toMatchObject({ code: 0 })
  expect(await client.passwordLogin(mobile, samplePassword)).toMatchObject({ code: 1031010500003 })
  data(await client.passwordLogin(mobile, 'NewPass123'))
  expect(
    await client.request('GET', `${base}/nluser/pc/getEcAccessToken?access_token=${accessToken}`),
  ).toMatchObject({ code: 10001 })
})

test('a new device is confirmed by a code before its token is worth anything', async () => {
  const first = data<LoginReply>(await client.passwordLogin(mobileOf(4007), samplePassword))
  expect(first.errorCode).toBe(100020014)
  const { accessToken } = first.accessTokenDto
  expect(await client.request('GET', `${base}/user/pc/imToken?accessToken=${accessToken}`)).toMatchObject({
    code: 100010003,
  })
  await client.post(`${base}/nluser/pc/sendProtectionCode`, {}, { accessToken })
  const confirm = (code?: string) =>
    client.post(
      `${base}/nluser/pc/verifyProtectionCode`,
      { code, encryptDeviceId: client.sealForDevice(client.device) },
      { accessToken },
    )
  expect(await confirm('x')).toMatchObject({ code: 1031010500006 })
  data(await confirm(lastCode()))
  expect(
    data<LoginReply>(await client.passwordLogin(mobileOf(4007), samplePassword)).errorCode,
  ).toBeUndefined()
})

test('the second factor is asked for and passed in each of its ways', async () => {
  const begin = async () => {
    const refusal = await client.passwordLogin(mobileOf(4004), samplePassword)
    expect(refusal.code).toBe(1031010599999)
    const { extendErrorMsg } = refusal.data as { extendErrorMsg: { doubleToken: string } }
    return extendErrorMsg.doubleToken
  }
  const pass = (doubleToken: string, way: string, fields: object) =>
    client.post(`${login}/doubleFactorLogin`, { doubleToken, currentDoubleLoginType: way, ...fields })

  const mfa = await begin()
  expect(await pass(mfa, 'TFA_WAY_MFA', { mfaCode: 'x' })).toMatchObject({ code: 1031010500006 })
  data(await pass(mfa, 'TFA_WAY_MFA', { mfaCode: service.control.secondFactor()?.code }))

  const face = await begin()
  expect(await pass(face, 'TFA_WAY_FACE', { verifyId: face })).toMatchObject({ code: 1031000050098 })
  service.control.passFace()
  data(await pass(face, 'TFA_WAY_FACE', { verifyId: face }))

  const message = await begin()
  const sessid = await requestCode('9', mobileOf(4004), { doubleToken: message, doubleType: 'LOGIN' })
  data(await pass(message, 'TFA_WAY_NORMAL', { sessid, verifCode: lastCode() }))
})

test('a switch of space needs membership, and the second factor where the account has one', async () => {
  const enter = (accessToken: string, qzId: number) => {
    const query = { accessToken, qzId: String(qzId), doubleCheckFlag: 'true' }
    return client.request('GET', client.address(`${base}/tenant/pc/qz/info/switchSpace`, query, query))
  }
  const plain = service.control.tokens(1001).accessToken
  expect(data(await enter(plain, 810002))).toMatchObject({ a00info: { defaultLocale: 'zh_CN' } })
  expect(await enter(service.control.tokens(2001).accessToken, 810002)).toMatchObject({ code: 403 })

  const guarded = service.control.tokens(4004).accessToken
  const refusal = await enter(guarded, 810002)
  expect(refusal.code).toBe(1031010599999)
  const { extendErrorMsg } = refusal.data as { extendErrorMsg: { doubleToken: string } }
  const reply = await client.request(
    'POST',
    `${base}/tenant/pc/qz/doubleFactorSwitch?accessToken=${guarded}`,
    {
      doubleToken: extendErrorMsg.doubleToken,
      currentDoubleLoginType: 'TFA_WAY_MFA',
      mfaCode: service.control.secondFactor()?.code,
      qzId: 810002,
    },
  )
  expect(data(reply)).toHaveProperty('vltAccessTokenVersion')
})
