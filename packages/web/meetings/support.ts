import { MeetingInviteType, MeetingType } from '#common/constants'
import { fieldsOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import type { MeetingRequest } from '#constant/meetings'
import { isError, serviceApi } from '#http'
import { tenantDataCenterUrl } from '#http/domains'
import type { MeetingConfig } from '#http/meetingCenter'
import { buildSsoUrl } from '#http/ssoUrl'
import { Toast, loadingControl, waitInSight } from '#web/base'
import { insist } from '#http/insist'

/** A request with what every one has. */
export type NormalRequest = MeetingRequest & { inviteType: number; tenantId: string }

export function normalizeMeetingRequest(request: MeetingRequest): NormalRequest {
  const { inviteType = MeetingInviteType.START_MEETING, tenantId } = request
  return Object.assign(request, {
    inviteType: Math.trunc(Number(inviteType)),
    tenantId: tenantId || vuexBridge.getTenantId() || '',
  })
}

/** Whoever starts a meeting or a cast chooses its provider only where the tenant lets him; whoever joins has to follow. */
function allowedTypes({ tenant, user }: MeetingConfig, inviteType: number): number[] {
  const { supportTypes = [], defaultType } = user ?? {}
  if (!tenant?.supportTypes?.length || !supportTypes.length) return []
  if (inviteType < MeetingInviteType.START_MEETING || inviteType > MeetingInviteType.START_CAST_AUTO)
    return []
  const mayChoose = inviteType === MeetingInviteType.JOIN_MEETING || tenant.grey === 1
  if (mayChoose && supportTypes.length > 1) return supportTypes
  return defaultType === undefined ? [] : [defaultType]
}

const getConfig = (tenantId: string) => serviceApi.meetingCenter.getMeetingConfig({ tenantId })

function typesIn(res: Awaited<ReturnType<typeof getConfig>>, inviteType: number) {
  return { res, supportTypes: isError(res) || !res ? [] : allowedTypes(res, inviteType) }
}

/** The providers that the user may use for that. */
export const getMeetingSupportTypes = async (inviteType: number, tenantId: string) =>
  typesIn(await getConfig(tenantId), inviteType)

/** The same for somebody who is about to meet. */
const insistOnSupportTypes = async (inviteType: number, tenantId: string) =>
  typesIn(await insist(() => getConfig(tenantId)), inviteType)

/** Whether this screen can be shown in the meeting provider's rooms. */
export async function isTencentCastSupported(tenantId: string): Promise<boolean> {
  const { supportTypes } = await insistOnSupportTypes(MeetingInviteType.START_CAST_PAGE, tenantId)
  return supportTypes.includes(MeetingType.TENCENT)
}

/**
 * What is allowed, or nothing once the user has been told why he cannot go on. A slow answer keeps the page waiting, so
 * that what it leads to does not come over something else; nothing comes of it for whoever dismisses the wait.
 */
export async function allowedFor({ inviteType, tenantId }: NormalRequest) {
  const answer = insistOnSupportTypes(inviteType, tenantId)
  if (await waitInSight(answer)) return undefined
  const { res, supportTypes } = await answer
  if (isError(res) || !res) {
    Toast(lang('会议配置获取失败，请稍后重试'))
    return undefined
  }
  if (supportTypes.length) return { config: res, supportTypes }
  const { guideUrl } = res.global?.pages ?? {}
  if (!guideUrl) Toast(lang('暂不支持该功能'))
  else {
    const page = tenantDataCenterUrl(guideUrl, tenantId)
    const url = await buildSsoUrl({ url: page, tenant_id: tenantId, isApplication: true })
    await pageActions.openWebDialog({ url, width: '350px', showClose: true })
  }
  return undefined
}

const authorities = new Map<string, boolean>()

/** Whether the tenant holds meetings at all. A failed question says no, and is asked again. */
export async function hasMeetingAuth(tenantId = vuexBridge.getTenantId() ?? ''): Promise<boolean> {
  const known = authorities.get(tenantId)
  if (known !== undefined) return known
  const answer = await serviceApi.meetingCenter.getMeetingAuth({ tenantId })
  if (isError(answer)) return false
  authorities.set(tenantId, Boolean(answer))
  return Boolean(answer)
}

/** A second meeting is refused: the running one comes to the front, or the user is told. */
export async function checkAlreadyInMeeting(): Promise<boolean> {
  const { errorMessage, tencentCode, zhumuCode } = fieldsOf(await askShell('inZhumuOrTencent-meeting'))
  if (errorMessage) {
    Toast(lang('获取会议状态失败:') + String(errorMessage))
    return true
  }
  if (Number(tencentCode) > 0) {
    loadingControl.close()
    await askShell('tencent-showMeetingView')
    return true
  }
  if (Number(zhumuCode) > 0) {
    Toast(lang('目前已在视频会议中，请先结束或退出当前会议后再加入。'))
    return true
  }
  return false
}
