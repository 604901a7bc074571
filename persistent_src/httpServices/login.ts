import { appConfig } from '#common/appConfig'
import { getLang } from '#common/language'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { call, settle } from './call'
import { getClientInfo } from './clientInfo'
import { deviceFields, pageLanguage, sealName, sealShort } from './loginFields'
import { type DoubleType, type ExtendErrorMsg, type LoginReply } from './loginRecords'
import { ServiceError, isError } from './serviceError'
import { signServiceUrl } from './signing'

const base = '/sorrel-ec-base'
const pcLogin = `${base}/login/pc/login`
const mobileLogin = `${base}/login/mobile/login`

const weakPassword = 1031010500032

export const resetPasswordPage = () => `${appConfig.dovHost}${pcLogin}/toResetPwd`

/** An accepted sign-in always says who signed in; what answers without a record is no such service. */
function checked(reply: LoginReply | ServiceError) {
  if (isError(reply) || (typeof reply === 'object' && reply !== null)) return reply
  return new ServiceError({ code: 'NO_DATA', message: getLang('服务返回的数据不完整') })
}

const signIn = async (path: string, body: object) =>
  checked(await call.post<LoginReply>(path, body, { signed: true }))

/** For requests that name their session in the address and sign it with the body. */
const postWithToken = (path: string, accessToken: string | undefined, body: object = {}) =>
  call.post(signServiceUrl(path, { ...body, accessToken }, { accessToken }), body)

interface CodeReply {
  sessionId: string
}

interface ProductClause {
  /** 1 is the privacy policy, any other the terms of registration. */
  type: number
  /** JSON text: names by language. */
  name: string
  url: string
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

/** "/…/" as some services write them, or the pattern alone. An unreadable rule holds nobody up. */
function breaksRule(password: string, rules: string[]) {
  try {
    return rules.some(rule => !new RegExp(rule.startsWith('/') ? rule.slice(1, -1) : rule).test(password))
  } catch {
    return false
  }
}

async function meetsPasswordRules(loginName: string, password: string) {
  const query = { loginName, locale: pageLanguage() }
  const path = `${base}/nluser/pc/getVltPwdRule`
  const reply = await call.get<{ pswRuleMap?: Record<string, string> }>(path, query, { signed: true })
  return isError(reply) || !breaksRule(password, Object.values(reply?.pswRuleMap ?? {}))
}

/** The service refuses a password that has become too weak. Here the user learns where to change it. */
function weakPasswordRefusal() {
  const extendErrorMsg: ExtendErrorMsg = {
    title: getLang('登录失败'),
    content: getLang('密码不符合强度,请重置密码'),
    button: [
      { isMain: true, name: getLang('修改密码'), type: 'link', url: resetPasswordPage() },
      { isMain: false, name: getLang('取消') },
    ],
  }
  return new ServiceError({
    code: -1,
    message: getLang('密码不符合强度,请重置密码'),
    response: { data: { extendErrorMsg } },
  })
}

/** Signing in and out. Every call answers with the reply's data or an error object. */
export const login = {
  /** One record for each country: {code: name}. */
  getCountryCode: () =>
    call.get<Record<string, string>[]>(`${base}/config/pc/area/getCountrycode`, {}, { signed: true }),

  passwordLogin: (form: {
    username: string
    password: string
    countryCode: string
    isAutoLogin: boolean
  }): Promise<LoginReply | ServiceError> =>
    settle(async () => {
      const { name, key, openMobile } = sealName(form.username)
      const password = sealShort(form.password)
      const pwdRuleFlag = await meetsPasswordRules(form.username, form.password)
      const reply = await signIn(`${pcLogin}/passwordLogin`, {
        key,
        username: name,
        password,
        countryCode: form.countryCode,
        ...(await deviceFields()),
        isAutoLogin: form.isAutoLogin,
        systemLanguage: pageLanguage(),
        pwdRuleFlag,
      })
      const isTooWeak = isError(reply) && Number(reply.code) === weakPassword && !pwdRuleFlag
      return isTooWeak ? weakPasswordRefusal() : openMobile(reply)
    }),

  verifCodeLogin: (form: {
    username: string
    verifCode: string
    sessid: string
    isAutoLogin: boolean
  }): Promise<LoginReply | ServiceError> =>
    settle(async () => {
      const { osname, hostname } = await getClientInfo()
      logger.info({
        message: '验证码登录参数',
        extra: { isAutoLogin: form.isAutoLogin, osname, hostname },
      })
      const { name, key, openMobile } = sealName(form.username)
      const reply = await signIn(`${pcLogin}/verifCodeLogin`, {
        key,
        username: name,
        verifCode: form.verifCode,
        sessid: form.sessid,
        ...(await deviceFields()),
        isAutoLogin: form.isAutoLogin,
        systemLanguage: pageLanguage(),
      })
      return openMobile(reply)
    }),

  /** With the token that the last sign-in left. */
  autoLogin: ({ accessToken }: { accessToken: string }): Promise<LoginReply | ServiceError> =>
    settle(async () => {
      const { key, openMobile } = sealName()
      const body = { key, ...(await deviceFields()), systemLanguage: pageLanguage() }
      const reply = await postWithToken(`${pcLogin}/autoLogin`, accessToken, body)
      return openMobile(checked(reply as LoginReply | ServiceError))
    }),

  qrCodeLogin: (form: { qrCode: string; isAutoLogin: boolean }): Promise<LoginReply | ServiceError> =>
    settle(async () => {
      const { key, openMobile } = sealName()
      const reply = await signIn(`${pcLogin}/ecQRLogin`, {
        key,
        qrCode: form.qrCode,
        ...(await deviceFields()),
        isAutoLogin: form.isAutoLogin,
        systemLanguage: pageLanguage(),
      })
      return openMobile(reply)
    }),

  /** With the token of a link that opened the client. */
  shortTokenLogin: ({ shortVltAccessToken }: { shortVltAccessToken: string }) =>
    settle(async () => {
      const { mac: deviceId } = await getClientInfo()
      const fields = { ...(await deviceFields()), deviceId, shortVltAccessToken }
      return signIn(`${pcLogin}/shortTokenLogin`, { ...fields, systemLanguage: pageLanguage() })
    }),

  /** With what the service's own login page hands over. */
  mobileShortTokenLogin: (params: object) =>
    settle(async () => {
      const { mac: deviceId } = await getClientInfo()
      const fields = { deviceId, systemLanguage: pageLanguage(), ...params }
      return signIn(`${mobileLogin}/shortTokenLogin`, fields)
    }),

  ssoLogin: (params: object) =>
    settle(async () => {
      const { mac: deviceId } = await getClientInfo()
      const path = signServiceUrl(`${mobileLogin}/ssoLogin`)
      return checked(await call.post<LoginReply>(path, { ...params, deviceId }))
    }),

  getSSOLoginUrl: () => call.get<{ ssoLoginUrl?: string }>(`${mobileLogin}/getSSOLoginUrl`),

  /** A code by text message. Type "9" belongs to a second factor and names it. */
  sendMobileVerifyCode: (form: {
    username: string
    countryCode: string
    type: string
    doubleToken?: string
    doubleType?: DoubleType
  }) =>
    settle(async () => {
      const { name, key } = sealName(form.username)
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

  getQRTmpCode: () => call.post<{ ecTmpCode: string }>(`${pcLogin}/getQRTmpCode`, {}, { signed: true }),

  /** What the picture of the code says. */
  getQRCodeUrl: (code: string) =>
    call.post<{ qrCodeUrl: string }>(
      `${pcLogin}/getQRCodeUrl/${encodeURIComponent(code)}`,
      {},
      { signed: true },
    ),

  /** Refused with 1031010500013 until the code is confirmed on the phone. */
  checkQRCode: (body: { ecTmpCode: string }) => call.post(`${pcLogin}/pcCheckQRCodeNew`, body),

  getCurrentDoubleLogin: <State = unknown>({
    doubleType,
    ...body
  }: {
    doubleType: DoubleType
    doubleToken: string
    currentDoubleLoginType: string
  }) => {
    const place = doubleType === 'LOGIN' ? pcLogin : `${base}/tenant/pc/qz/switch`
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
      const { name, key, openMobile } = sealName(username)
      const { env: _env, deviceModel: _model, ...device } = await deviceFields()
      const body = {
        ...form,
        ...(form.currentDoubleLoginType === 'TFA_WAY_NORMAL' ? { username: name, key } : { username }),
        ...device,
        systemLanguage: pageLanguage(),
        ...(!isLogin && { qzId: qzInfo?.id, identity: qzInfo?.tenantId }),
      }
      const path = isLogin
        ? signServiceUrl(`${pcLogin}/doubleFactorLogin`, body)
        : `${base}/tenant/pc/qz/doubleFactorSwitch`
      const params = { accessToken: vuexBridge.getLogonUser()?.token }
      const reply = await call.post<Reply>(path, body, { params })
      // only the text message's way brings a key along
      return 'key' in body ? (openMobile(reply as LoginReply | ServiceError) as Reply | ServiceError) : reply
    }),

  logout: ({ accessToken }: { accessToken?: string }) =>
    settle(async () => postWithToken(`${pcLogin}/out`, accessToken, await deviceFields())),

  async getPrivacyClause({
    id,
    language,
    success,
    error,
  }: {
    id: string
    language: string
    success?: (clauses: ProductClause[]) => void
    error?: (error: ServiceError) => void
  }) {
    const path = `${base}/mobile-security/privacy/mobile/getClauseByEnable`
    const query = { packageName: id, language }
    const reply = await call.get<ProductClause[]>(path, query, { notMultiple: true })
    if (isError(reply)) error?.(reply)
    else success?.(reply)
  },
}
