import { vuexBridge } from '#common/vuexBridge'
import { call, settle } from './call'
import { checked, deviceFields, pageLanguage, postWithToken, sealName } from './loginFields'
import type { DoubleType, LoginReply } from './loginRecords'
import type { ServiceError } from './serviceError'
import { signServiceUrl } from './signing'

const base = '/sorrel-ec-base'

interface CodeReply {
  sessionId: string
}

interface SecondFactor {
  currentDoubleLoginType: string
  doubleToken: string
  isAutoLogin?: boolean
  countryCode?: string
  username?: string
  verifyId?: string
  sessid?: string
  mfaCode?: string
  verifCode?: string
}

/** What proves a user beside the password: codes sent to him, and second factors. */
export const loginProofs = {
  /** A code by text message. Type "9" belongs to a second factor and names it. */
  sendMobileVerifyCode: (form: {
    username: string
    countryCode: string
    type: string
    doubleToken?: string
    doubleType?: DoubleType
  }) =>
    settle(async () => {
      const { name, key } = await sealName(form.username)
      const { countryCode, type, doubleToken, doubleType } = form
      const body = { phone: name, countryCode, type, key, ...(type === '9' && { doubleToken, doubleType }) }
      return call.post<CodeReply>(`${base}/nluser/pc/mobileVerifyCodeNew`, body, { signed: true })
    }),

  sendEmailVerifyCode: (form: { username: string; type: string }) =>
    settle(async () => {
      const { encryptDeviceId } = await deviceFields()
      const body = { email: form.username, type: form.type, encryptDeviceId, scene: '' }
      return call.post<CodeReply>(`${base}/nluser/pc/emailVerifyCode`, body, { signed: true })
    }),

  /** A code to the phone of the member who signs in from a new device. */
  sendProtectionCode: ({ accessToken }: { accessToken?: string }) =>
    postWithToken(`${base}/nluser/pc/sendProtectionCode`, accessToken),

  verifyProtectionCode: ({ code, accessToken }: { code: string; accessToken?: string }) =>
    settle(async () => {
      const { env: _, ...device } = await deviceFields()
      return postWithToken(`${base}/nluser/pc/verifyProtectionCode`, accessToken, { code, ...device })
    }),

  getCurrentDoubleLogin: <State = unknown>({
    doubleType,
    ...body
  }: {
    doubleType: DoubleType
    doubleToken: string
    currentDoubleLoginType: string
  }) => {
    const place = doubleType === 'LOGIN' ? `${base}/login/pc/login` : `${base}/tenant/pc/qz/switch`
    return call.post<State>(`${place}/getCurrentDoubleLogin`, body)
  },

  /** Answers with the sign-in or the switch that it was needed for. */
  doubleFactorVerify: <Reply = LoginReply>(
    { username, ...form }: SecondFactor,
    {
      doubleType,
      qzInfo,
    }: { doubleType: DoubleType; qzInfo?: { id?: string | number; tenantId?: string | number } },
  ): Promise<Reply | ServiceError> =>
    settle(async () => {
      const isLogin = doubleType === 'LOGIN'
      const { name, key, openMobile } = await sealName(username)
      const { env: _env, deviceModel: _model, ...device } = await deviceFields()
      const body = {
        ...form,
        ...(form.currentDoubleLoginType === 'TFA_WAY_NORMAL' ? { username: name, key } : { username }),
        ...device,
        systemLanguage: pageLanguage(),
        ...(!isLogin && { qzId: qzInfo?.id, identity: qzInfo?.tenantId }),
      }
      const path = isLogin
        ? signServiceUrl(`${base}/login/pc/login/doubleFactorLogin`, body)
        : `${base}/tenant/pc/qz/doubleFactorSwitch`
      const params = { accessToken: vuexBridge.getLogonUser()?.token }
      const reply = checked(await call.post<Reply>(path, body, { params }))
      // only the text message's way brings a key along
      return 'key' in body ? (openMobile(reply as LoginReply | ServiceError) as Reply | ServiceError) : reply
    }),
}
