import { logger } from '#common/logger'
import { type CallSettings, call, settle } from './call'
import { getClientInfo } from './clientInfo'
import { checked, deviceFields, pageLanguage, postWithToken, sealName, sealShort } from './loginFields'
import { loginProofs } from './loginProofs'
import type { LoginReply } from './loginRecords'
import { meetsPasswordRules, weakPasswordRefusal } from './passwordRules'
import { defaultTimeout } from './plainHttp'
import { type ServiceError, isError } from './serviceError'
import { signServiceUrl } from './signing'

const base = '/sorrel-ec-base'
const pcLogin = `${base}/login/pc/login`
const mobileLogin = `${base}/login/mobile/login`

const weakPassword = 1031010500032

const signIn = async (path: string, body: object, settings: CallSettings = {}) =>
  checked(await call.post<LoginReply>(path, body, { ...settings, signed: true }))

/** Nobody is held up for the rules, which only explain a refusal: both requests together take no longer than one. */
const forRules = 3000
const afterRules = defaultTimeout - forRules

interface ProductClause {
  /** 1 is the privacy policy, any other the terms of registration. */
  type: number
  /** JSON text: names by language. */
  name: string
  url: string
}

/** Signing in and out. Every call answers with the reply's data or an error object. */
export const login = {
  ...loginProofs,

  /** One record for each country: {code: name}. */
  getCountryCode: () =>
    call.get<Record<string, string>[]>(`${base}/config/pc/area/getCountrycode`, {}, { signed: true }),

  passwordLogin: (
    form: {
      username: string
      password: string
      countryCode: string
      isAutoLogin: boolean
    },
    signal?: AbortSignal,
  ): Promise<LoginReply | ServiceError> =>
    settle(async () => {
      const { name, key, openMobile } = await sealName(form.username)
      const password = sealShort(form.password)
      const pwdRuleFlag = await meetsPasswordRules(form.username, form.password, {
        timeout: forRules,
        signal,
      })
      const body = {
        key,
        username: name,
        password,
        countryCode: form.countryCode,
        ...(await deviceFields()),
        isAutoLogin: form.isAutoLogin,
        systemLanguage: pageLanguage(),
        pwdRuleFlag,
      }
      const reply = await signIn(`${pcLogin}/passwordLogin`, body, { timeout: afterRules, signal })
      const isTooWeak = isError(reply) && Number(reply.code) === weakPassword && !pwdRuleFlag
      return isTooWeak ? weakPasswordRefusal() : openMobile(reply)
    }),

  verifCodeLogin: (
    form: {
      username: string
      verifCode: string
      sessid: string
      isAutoLogin: boolean
    },
    signal?: AbortSignal,
  ): Promise<LoginReply | ServiceError> =>
    settle(async () => {
      const { osname, hostname } = await getClientInfo()
      logger.info({
        message: '验证码登录参数',
        extra: { isAutoLogin: form.isAutoLogin, osname, hostname },
      })
      const { name, key, openMobile } = await sealName(form.username)
      const body = {
        key,
        username: name,
        verifCode: form.verifCode,
        sessid: form.sessid,
        ...(await deviceFields()),
        isAutoLogin: form.isAutoLogin,
        systemLanguage: pageLanguage(),
      }
      const reply = await signIn(`${pcLogin}/verifCodeLogin`, body, { signal })
      return openMobile(reply)
    }),

  /** With the token that the last sign-in left. */
  autoLogin: ({ accessToken }: { accessToken: string }): Promise<LoginReply | ServiceError> =>
    settle(async () => {
      const { key, openMobile } = await sealName()
      const body = { key, ...(await deviceFields()), systemLanguage: pageLanguage() }
      const reply = await postWithToken(`${pcLogin}/autoLogin`, accessToken, body)
      return openMobile(checked(reply as LoginReply | ServiceError))
    }),

  qrCodeLogin: (form: { qrCode: string; isAutoLogin: boolean }): Promise<LoginReply | ServiceError> =>
    settle(async () => {
      const { key, openMobile } = await sealName()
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
