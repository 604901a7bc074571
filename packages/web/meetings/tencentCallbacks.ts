/*
 * Takes a callback whose msg is JSON text, picks a handler by the func in it, and turns it into
 * waiting texts, toasts, dialogs and page actions. tencentMeetingCallback parses the record, logs
 * it, passes it to the windows and then awaits the handler. The handlers share one loadingControl:
 * state changes show it, while outcomes, timeouts and caught errors close it. The request that led
 * to a callback comes beside the record as extend, and some handlers take its absence to mean that
 * nobody is waiting.
 */
import { MeetingError, ServiceCode } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { type Fields, fieldsOf, readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { askShell, reportUsage, tellWindows } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import {
  ACTION_TYPE,
  MEETING_STATUS,
  type MeetingRequest,
  TENCENT_MEETING_ERROR_CODE,
  type TencentCallback,
} from '#constant/meetings'
import { Toast, confirm, loadingControl } from '#web/base'
import { callOthers } from './callOthers'

const waitTexts: Partial<Record<string, string>> = {
  [MEETING_STATUS.LOADING]: '正在加载会议组件',
  [MEETING_STATUS.LOADING_SUCCESS]: '组件加载完成，准备初始化',
  [MEETING_STATUS.INITING]: '正在初始化会议',
  [MEETING_STATUS.INIT_SUCCESS]: '初始化完成，开始登录',
  [MEETING_STATUS.LOGINING]: '正在登录会议',
  [MEETING_STATUS.LOGIN_SUCCESS]: '登录成功，正在进入会议',
}
/**
 * Typed as unknown so that includes accepts the raw result without a cast.
 */
const failures: unknown[] = [MEETING_STATUS.INIT_FAILED, MEETING_STATUS.LOAD_FAILED]

function handleTencentMeetingStateChange({ result }: Fields) {
  // A state without a text, such as the two failures, leaves the indicator as it is; only the
  // failures then close it.
  const text = waitTexts[textOf(result)]
  if (text) loadingControl.show({ propsData: { loadingText: lang(text), width: '180px' } })
  if (failures.includes(result)) loadingControl.close()
}

function handleLoginCallback({ code, msg }: Fields, request?: MeetingRequest) {
  // it got ready by itself: nobody waits, and the first meeting tries again
  if (!request) return
  $eventbus.$emit('hideDialog')
  loadingControl.close()
  if (code === '0') return
  // The tips inside msg come first; msg itself is the reason only when there are none.
  const reason = textOf(fieldsOf(msg).tips) || textOf(msg)
  Toast(lang('视频会议认证失败: <%=reason%>, 错误码:<%=code%>', { reason, code: textOf(code) }))
}

const invite = (meeting: Fields, talkingId = '') =>
  pageActions.inviteMember({
    meetingId: meeting.meeting_code,
    talkingId,
    senderName: vuexBridge.getLogonUser()?.name,
    joinUrl: meeting.meeting_url,
    password: meeting.password,
    extendType: 'tencentMeeting',
  })

async function handleInviteUsers() {
  const meeting = readFields(readFields(await askShell('tencent-getCurrentMeetingInfo')).data)
  // Without a meeting code there is nothing to invite to, so an empty answer from the shell ends
  // here quietly.
  if (meeting.meeting_code) await invite(meeting)
}

async function handleJoinMeeting({ code, msg, param }: Fields, extend: MeetingRequest = {}) {
  loadingControl.close()
  // Zero means joined, as number or as text. A missing code gives NaN, which is falsy too and goes
  // on as joined.
  if (Number(code)) return void Toast(textOf(msg) || lang('加入会议失败'))
  const meeting = fieldsOf(param)
  // What is left in place goes to callOthers unchanged; inviteType is taken out because it has to
  // arrive there as a number.
  const { inviteType, tenantId, ...place } = extend
  await callOthers({
    meeting_code: textOf(meeting.meeting_code),
    ...place,
    tenantId,
    inviteType: Number(inviteType),
  })
  // Runs only once callOthers is through. If that rejects, neither this refresh nor the step after
  // it happens, and the error ends in the catch of tencentMeetingCallback.
  $eventbus.$emit('refreshNavWebview', { serviceCode: ServiceCode.VIDEO_MEETING })
  await pageActions.resolveCliMeetingFromJoin(meeting)
}

function handleLaunchTimeout(record: Fields) {
  loadingControl.close()
  reportUsage({ dtxt: 'tencent_call_timeout', attrs: record })
  confirm({
    message: lang('视频会议启动失败,请重启应用重试'),
    // The restart waits for the user's consent, since it closes the whole application.
    success: () => void askShell('app-quitAndRelaunch'),
  })
}

function handleActionResult({ code, msg, param }: Fields) {
  loadingControl.close()
  const result = Number(code)
  if (result === MeetingError.USER_IN_MEETING) Toast(lang('当前已在会议中'))
  const isCast = textOf(fieldsOf(param).action_type) === String(ACTION_TYPE.StartScreenCast)
  const description = textOf(fieldsOf(msg).description)
  // The provider's own description is shown only for a screen cast refused with this one code;
  // other failures, apart from the meeting already under way, just close the indicator.
  if (isCast && result === TENCENT_MEETING_ERROR_CODE.kTMSDKErrorRoomsCodeError && description)
    Toast(description)
}

const handlers: Partial<Record<string, (record: Fields, extend?: MeetingRequest) => unknown>> = {
  OnMeetingStateChange: handleTencentMeetingStateChange,
  OnLogin: handleLoginCallback,
  OnInviteMeeting({ param }) {
    const meeting = fieldsOf(param)
    // Here the meeting's id goes along as talkingId; handleInviteUsers leaves that empty.
    return invite(meeting, textOf(meeting.meeting_id))
  },
  OnInviteUsers: handleInviteUsers,
  OnJoinMeeting: handleJoinMeeting,
  OnLeaveMeeting: () => pageActions.resolveCliMeetingFromLeave(),
  /** Nobody waits for what got ready by itself. */
  InitWemeetSDK({ reason }, extend) {
    if (!extend) return
    loadingControl.close()
    Toast(lang(textOf(reason)))
  },
  OnActiveUploadLogsResult: ({ msg }) =>
    reportUsage({ dtxt: 'upload_tencent_log', txid: textOf(fieldsOf(fieldsOf(msg).data).unique_id) }),
  launchTimeout: handleLaunchTimeout,
  OnActionResult: handleActionResult,
}

/** What the meeting provider's program tells, and how far its start has come. */
export async function tencentMeetingCallback({ data }: TencentCallback): Promise<void> {
  if (!data?.msg) return
  try {
    const record = fieldsOf(JSON.parse(data.msg))
    const func = textOf(record.func)
    // the rest opens the meeting to whoever reads it
    logger.info({ message: '腾讯会议回调', extra: { func, code: record.code } })
    // the window that casts waits for some of it
    void tellWindows('dataSync.tencentData', record)
    // An unknown func has no handler and passes without effect. The await matters: without it a
    // rejection in an async handler would miss the catch below.
    await handlers[func]?.(record, data.extend)
  } catch (error) {
    logger.error({ message: '腾讯会议回调处理异常', extra: { error } })
    // The handler may have failed before closing the indicator itself, and the user would be left
    // waiting behind it.
    loadingControl.close()
  }
}
