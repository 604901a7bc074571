/*
 * Signs the user in to the provider's program through the shell and has it start, join or cast. A
 * launch and a preparation ahead of it each fetch a token and build the same start data from it.
 * They share `preInit`, which chooses the waiting text and keeps a tenant from being prepared
 * twice at once. A launch does not wait for a preparation that is still running.
 */
import { MeetingInviteType } from '#common/constants'
import { textOf } from '#common/json'
import { LanguageType, lang } from '#common/language'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import type { TencentLaunchRequest } from '#constant/meetings'
import { appName } from '#constant/product'
import { isError, serviceApi } from '#http'
import type { MeetingToken } from '#http/meetingCenter'
import { Toast, loadingControl } from '#web/base'
import { insist } from '#http/insist'
import { type NormalRequest, hasMeetingAuth } from './support'

async function launchRequest(token: MeetingToken): Promise<TencentLaunchRequest> {
  const { sdkId, sdkToken, ssoURL, idToken } = token
  const [userData, resources] = await Promise.all([
    askShell('app-getPath', { name: 'userData' }),
    askShell('get-resource-path'),
  ])
  const isEnglish = vuexBridge.getLanguage().alias === LanguageType.TYPE_EN_US
  // The entries of `initArr` have no names, so only their position tells them apart; the empty
  // last one keeps its place.
  return {
    initArr: [
      sdkId,
      sdkToken,
      `${userData}/log`,
      `${lang(appName)}#腾讯会议`,
      `${resources}/assets/app_imgs/logo.ico`,
      isEnglish ? 'en-us' : 'zh-cn',
      '',
    ],
    loginInfo: { sso_url: ssoURL, id_token: idToken, sdkToken },
    inviteType: MeetingInviteType.NO_OPERATION,
  }
}

let preInit: {
  status: 'idle' | 'pending' | 'success' | 'failed'
  promise?: Promise<void>
  tenantId?: string
} = {
  status: 'idle',
}

const waitText = () => (preInit.status === 'pending' ? '视频会议准备中...' : '视频会议加载中...')
const codeOf = (code: unknown) => {
  const text = textOf(code).trim()
  // A link stays whole, anything else keeps its digits only: '123-456 789' becomes '123456789',
  // and 'abc' becomes '', which a join refuses.
  return /^https?:/i.test(text) ? text : text.replace(/\D/g, '')
}

/** Starts, joins or casts, or answers `false`. The overlay goes when the provider's program answers. */
export async function launchTencentMeeting(request: NormalRequest): Promise<boolean> {
  const { inviteType, tenantId, showLoading = true } = request
  const fail = (message: string) => {
    if (showLoading) loadingControl.close()
    Toast(message)
    return false
  }
  // Asked before the overlay opens, because `waitText` reads the status.
  if (await askShell('tencent-isSDKInit')) preInit.status = 'success'
  if (showLoading) loadingControl.show({ propsData: { loadingText: lang(waitText()), width: '140px' } })

  const isJoining = inviteType === MeetingInviteType.JOIN_MEETING
  const code = codeOf(request.meetingCode)
  if (isJoining && !code) return fail(lang('未找到会议号'))
  const reply = await insist(() => serviceApi.meetingCenter.getMeetingToken({ tenantId }))
  if (isError(reply) || !reply?.token) {
    return fail(lang('个人信息获取异常') + (isError(reply) ? (reply.message ?? '') : ''))
  }
  // `launchRequest` brings `NO_OPERATION` along, so the real `inviteType` has to follow the spread
  // to replace it.
  const answer = await askShell('tencent-launch', {
    ...(await launchRequest(reply.token)),
    inviteType,
    extend: request,
    ...(isJoining && { joinInfo: { meeting_code: code } }),
  })
  return answer?.errorMessage ? fail(lang('腾讯会议加载失败:') + answer.errorMessage) : true
}

const patience = 15_000
const betweenQuestions = 500

async function prepare(tenantId: string): Promise<boolean> {
  const reply = await insist(() => serviceApi.meetingCenter.getMeetingToken({ tenantId }))
  if (isError(reply) || !reply?.token) {
    logger.warn({ message: '个人信息获取异常', extra: { tenantId } })
    return false
  }
  await askShell('tencent-initAndLogin', await launchRequest(reply.token))
  // The 15 seconds begin once the login call has been answered. With 500 ms between questions that
  // makes about 30 at most, fewer when answers are slow.
  for (const end = Date.now() + patience; Date.now() < end;) {
    if (await askShell('tencent-isSDKInit')) return true
    await new Promise(done => setTimeout(done, betweenQuestions))
  }
  return false
}

/** Gets the provider's program ready while the user still chooses. */
export async function preInitTencentSdk(given: { tenantId?: string } = {}): Promise<void> {
  const tenantId = given.tenantId || vuexBridge.getTenantId() || ''
  if (!(await hasMeetingAuth(tenantId))) return
  if (await askShell('tencent-isSDKInit')) {
    preInit = { status: 'success' }
    return
  }
  // A second call for the same tenant shares the running promise instead of logging in again;
  // another tenant, or a failed run, starts anew.
  if (preInit.status === 'pending' && preInit.tenantId === tenantId) return preInit.promise
  // Each run writes to its own object. If another tenant's run has replaced `preInit` meanwhile,
  // the late result of the older one leaves the newer status alone.
  const own: typeof preInit = { status: 'pending', tenantId }
  preInit = own
  own.promise = prepare(tenantId)
    .then(isReady => void (own.status = isReady ? 'success' : 'failed'))
    .catch((error: unknown) => {
      own.status = 'failed'
      logger.warn({ message: '腾讯会议预初始化异常', extra: { error } })
    })
    .finally(() => (own.promise = undefined))
  return own.promise
}
