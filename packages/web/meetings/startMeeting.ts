/*
 * Turns a request to start, join or cast into a call of a provider's launcher. It passes three
 * gates in order: no meeting running, a provider allowed for the tenant, and a bound phone where
 * that is asked for. With several providers allowed and no `openType`, a dialog decides and the
 * flow goes on in its callback; otherwise `ways` picks the function by invite type.
 */
import { MeetingInviteType, MeetingSource, MeetingType } from '#common/constants'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { reportUsage } from '#common/shell'
import type { MeetingRequest } from '#constant/meetings'
import { isError, serviceApi } from '#http'
import type { MeetingConfig } from '#http/meetingCenter'
import { isUnanswered } from '#http/serviceError'
import { Toast } from '#web/base'
import { openExternal } from '#web/shared/openExternal'
import { openTencentAuthorization } from './authorisation/openTencentAuthorization'
import { closeIncomingCall } from './call/incomingCalls'
import { type MeetingChoice, openMeetingDialog } from './dialog/openMeetingDialog'
import { insist } from '#http/insist'
import { type NormalRequest, allowedFor, checkAlreadyInMeeting, normalizeMeetingRequest } from './support'
import { launchTencentMeeting, preInitTencentSdk } from './tencent'
import { startZhumuMeeting } from './zhumu'

const { ADDBAR, APPLICATION, DIALOG } = MeetingSource
const { START_MEETING, JOIN_MEETING, START_CAST_PAGE, START_CAST_AUTO } = MeetingInviteType

/** Where meetings are asked for, in the names of the usage statistics. */
const places: Partial<Record<number, string>> = { [ADDBAR]: 'quick', [APPLICATION]: 'app' }
const placeOf = (source?: number) => places[source ?? -1] ?? 'im'
/**
 * The event 'quick_join_TX' goes out as 'shipinmeeting_quick_join_TX_pc'; without `attrs` the key
 * is left out altogether.
 */
const report = (event: string, attrs?: object) =>
  reportUsage({ dtxt: `shipinmeeting_${event}_pc`, ...(attrs && { attrs }) })

function startMeetingOfType(request: NormalRequest) {
  const { meetingType, source } = request
  if (meetingType === MeetingType.TENCENT) {
    // applications share the name of the "+" menu here
    report(`${placeOf(source) === 'im' ? 'im' : 'quick'}_start_TX`)
    return launchTencentMeeting(request)
  }
  // A provider without a launcher here gives `undefined`. `startVideoMeeting` compares with
  // `false` alone, so that counts as settled.
  if (meetingType !== MeetingType.ZHUMU) return undefined
  report(`${placeOf(source)}_start_ZHUMU`)
  return startZhumuMeeting({ ...request })
}

async function joinTencentMeeting(request: NormalRequest, refused = () => {}) {
  const { tenantId } = request
  const meetingCode = textOf(request.meetingCode)
  // `startVideoMeeting` fills in 0 for a missing number, so '0' means none as well. The answer is
  // `true` because the same request would fail again.
  if (!meetingCode || meetingCode === '0') {
    logger.warn({ message: '加入会议号为空' })
    Toast(lang('未找到会议号'))
    return true
  }
  const reply = await insist(() => serviceApi.meetingCenter.joinMeeting({ meetingCode, tenantId }))
  if (!isError(reply)) return launchTencentMeeting(request)
  Toast(reply.msg || lang('加入会议失败'))
  refused()
  // a meeting that is over stays so
  return !isUnanswered(reply)
}

function joinMeetingOfType(request: NormalRequest, refused?: () => void) {
  const { meetingType, source, meetingCode, tenantId, personalMeeting } = request
  if (meetingType === MeetingType.TENCENT) {
    // A personal meeting comes here even from a dialog opened for starting, hence a start event on
    // the way to a join.
    if (personalMeeting) report('app_start_TX', { personal: 1 })
    else report(source === DIALOG ? 'dial_join' : `${placeOf(source)}_join_TX`)
    return joinTencentMeeting(request, refused)
  }
  if (meetingType !== MeetingType.ZHUMU) return undefined
  report(`${placeOf(source)}_join_ZHUMU`)
  return startZhumuMeeting({ inviteType: JOIN_MEETING, meetingCode, tenantId })
}

/** Casts go through one provider, whatever the meeting would. */
const ways: Partial<Record<number, (request: NormalRequest) => unknown>> = {
  [START_MEETING]: startMeetingOfType,
  [JOIN_MEETING]: joinMeetingOfType,
  [START_CAST_PAGE]: launchTencentMeeting,
  [START_CAST_AUTO]: launchTencentMeeting,
}

/** Who has no phone bound proves first that he is himself. */
function whenVerified({ tenantId, meetingType }: NormalRequest, config: MeetingConfig, go: () => unknown) {
  const isUnknown = meetingType === MeetingType.TENCENT && config.user?.phoneStatus === 0
  return isUnknown ? openTencentAuthorization(tenantId, config, go) : go()
}

/**
 * Returns as soon as the dialog has been asked for. What becomes of the choice stays in
 * `onCustomConfirm`: `startVideoMeeting` has answered `true` by then.
 */
function showMeetingTypeDialog(request: NormalRequest, config: MeetingConfig, supportTypes: number[]) {
  const { inviteType, tenantId, meetingCode } = request
  openMeetingDialog({
    inviteType,
    supportTypes,
    userConfig: config.user,
    meetingCode: textOf(meetingCode),
    tenantId,
    onCustomConfirm(choice: MeetingChoice) {
      // The choice replaces fields of the request, but `tenantId` comes last: `config` was fetched
      // for that tenant.
      const chosen = { ...request, ...choice, tenantId }
      /** The number may be mistyped: it is there to be mended. */
      const askAgain = () =>
        showMeetingTypeDialog({ ...request, meetingCode: choice.meetingCode }, config, supportTypes)
      void whenVerified(chosen, config, () => {
        // Only a join gets `askAgain`. After a refusal the dialog returns with the number just
        // typed, and `config` is used again without being fetched anew.
        if (inviteType === JOIN_MEETING) return joinMeetingOfType(chosen, askAgain)
        return choice.personalMeeting ? joinMeetingOfType(chosen) : startMeetingOfType(chosen)
      })
    },
  })
  void preInitTencentSdk({ tenantId })
}

/** Starts or joins a meeting, or casts this screen to a room, or says why not. `false`: another try may help. */
export async function startVideoMeeting(given: MeetingRequest): Promise<boolean> {
  const request = normalizeMeetingRequest(given)
  if (await checkAlreadyInMeeting()) return false
  const allowed = await allowedFor(request)
  if (!allowed) return false
  const { config, supportTypes } = allowed
  const { openType, joinUrl = '' } = request
  if (openType === undefined && supportTypes.length > 1) {
    showMeetingTypeDialog(request, config, supportTypes)
    return true
  }
  // `allowedFor` never hands out an empty list, so there is a first entry.
  const meetingType = openType ?? supportTypes[0]!
  if (supportTypes.includes(meetingType)) {
    // The order matters: a code or source in the request replaces the default before it, while the
    // type just settled replaces whatever the request held.
    const complete = { meetingCode: 0, source: MeetingSource.NONE, ...request, meetingType }
    return (await whenVerified(complete, config, () => ways[request.inviteType]?.(complete))) !== false
  }
  if (meetingType !== MeetingType.TENCENT || !/^https?:\/\//i.test(joinUrl)) {
    Toast(lang('暂不支持该功能'))
    return true
  }
  await openExternal(joinUrl)
  // Stands after the wait, so the call stays on show if opening the link throws.
  closeIncomingCall()
  return true
}

/** Lets the user see with which account he meets, and choose the provider where he may. */
export async function openMeetingChooser(given: MeetingRequest): Promise<void> {
  const request = normalizeMeetingRequest(given)
  if (await checkAlreadyInMeeting()) return
  const allowed = await allowedFor(request)
  // Here the dialog opens even for a single provider, and `openType` is not looked at.
  if (allowed) showMeetingTypeDialog(request, allowed.config, allowed.supportTypes)
}
