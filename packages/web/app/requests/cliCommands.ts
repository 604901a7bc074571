import { type Clock, systemClock } from '#common/clock'
import { MeetingInviteType, MeetingType } from '#common/constants'
import { type Fields, fieldsOf, readFields, textOf } from '#common/json'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'

type MeetingAction = 'create' | 'join' | 'end'

/** The user may leave a capture, and nobody tells. The shell has given the request up by then. */
const capturePatience = 120_000

const { TENCENT } = MeetingType
const { START_MEETING, JOIN_MEETING } = MeetingInviteType

/**
 * Commands that other programs on this computer give through the shell. Each request is answered once: here, by the
 * cast window, or by the shell when its time is over.
 */
export function createCliCommands({ ask = askShell, clock = systemClock as Clock } = {}) {
  /** One request of each kind waits for its end at most. */
  let meeting: { requestId: string; action: MeetingAction } | undefined
  let capture: { requestId: string; cancel: () => void } | undefined

  const answer = (requestId: string, result: Fields & { ok: boolean }) =>
    void ask('cli-command-result', { ...result, requestId }).catch((error: unknown) =>
      logger.error({ message: 'CLI 指令结果回传失败', extra: { requestId, error } }),
    )
  const refuse = (requestId: string, code: string) => answer(requestId, { ok: false, code })

  async function runningMeetings() {
    const { tencentCode, zhumuCode } = fieldsOf(await ask('inZhumuOrTencent-meeting'))
    return { tencent: Number(tencentCode) > 0, zhumu: Number(zhumuCode) > 0 }
  }

  async function openMeeting(requestId: string, action: MeetingAction, place: Fields = {}) {
    const running = await runningMeetings()
    if (running.tencent || running.zhumu) return refuse(requestId, 'CLI_MEETING_ALREADY_IN_PROGRESS')
    meeting = { requestId, action }
    const inviteType = action === 'join' ? JOIN_MEETING : START_MEETING
    await pageActions.startVideoMeeting({ openType: TENCENT, inviteType, ...place })
  }

  function joinMeeting({ meetingCode, joinUrl }: Fields, requestId: string) {
    if (!meetingCode && !joinUrl) return refuse(requestId, 'CLI_MEETING_CODE_REQUIRED')
    return openMeeting(requestId, 'join', { meetingCode: meetingCode || joinUrl, joinUrl })
  }

  async function endMeeting(requestId: string) {
    if (!(await runningMeetings()).tencent) return refuse(requestId, 'CLI_MEETING_NOT_IN_PROGRESS')
    meeting = { requestId, action: 'end' }
    const { errorMessage, inMeeting } = fieldsOf(await ask('tencent-leaveMeeting'))
    // the end of the meeting may have been reported before, or another request have come
    if ((!errorMessage && inMeeting !== false) || meeting?.requestId !== requestId) return
    meeting = undefined
    refuse(requestId, inMeeting === false ? 'CLI_MEETING_NOT_IN_PROGRESS' : 'CLI_MEETING_END_FAILED')
  }

  async function startCliCaptureScreen(requestId: string) {
    if (capture) return refuse(requestId, 'CLI_CAPTURE_SCREEN_IN_PROGRESS')
    const cancel = clock.after(capturePatience, () => (capture = undefined))
    capture = { requestId, cancel }
    await ask('cut-screen', {}).catch(() => resolveCliCaptureScreenResult())
  }

  /** Also of a capture that the user began. */
  function resolveCliCaptureScreenResult(result?: unknown) {
    if (!capture) return
    const { requestId, cancel } = capture
    cancel()
    capture = undefined
    const dataURL = textOf(result)
    if (dataURL) answer(requestId, { ok: true, dataURL })
    else refuse(requestId, 'CLI_CAPTURE_SCREEN_FAILED')
  }

  const castScreen = ({ code }: Fields, requestId: string) =>
    pageActions.castByCommand({ code: textOf(code), requestId })

  async function stopCast(requestId: string) {
    await pageActions.stopScreenCast().catch(() => {})
    answer(requestId, { ok: true })
  }

  const commands = new Map<string, (request: Fields, requestId: string) => unknown>([
    ['start-cast', castScreen],
    ['stop-cast', (_request, requestId) => stopCast(requestId)],
    ['create-meeting', (_request, requestId) => openMeeting(requestId, 'create')],
    ['start-meeting', (_request, requestId) => openMeeting(requestId, 'create')],
    ['join-meeting', joinMeeting],
    ['end-meeting', (_request, requestId) => endMeeting(requestId)],
    ...['capture-screen', 'screenshot', 'screen-shot'].map(
      name => [name, (_request: Fields, requestId: string) => startCliCaptureScreen(requestId)] as const,
    ),
  ])

  async function dispatchCliCommand(data: unknown) {
    const request = fieldsOf(data)
    const name = textOf(request.command)
    try {
      await commands.get(name)?.(request, textOf(request.requestId))
    } catch (error) {
      logger.error({ message: '执行 CLI 指令失败', extra: { command: name, error } })
    }
  }

  /** The code in digits, and the address. What the provider leaves out of its report, it still knows. */
  async function whereIs(report: Fields) {
    const read = ({ meeting_code, meeting_url }: Fields) => ({
      meetingCode: textOf(meeting_code).replace(/\D/g, ''),
      joinUrl: textOf(meeting_url).trim(),
    })
    const told = read(report)
    if (told.meetingCode && told.joinUrl) return told
    const known = read(
      readFields(readFields(await ask('tencent-getCurrentMeetingInfo').catch(() => '')).data),
    )
    return { meetingCode: told.meetingCode || known.meetingCode, joinUrl: told.joinUrl || known.joinUrl }
  }

  function resolveCliCreateMeetingResult(result: Fields & { ok: boolean }) {
    if (meeting) answer(meeting.requestId, result)
    meeting = undefined
  }

  return {
    dispatchCliCommand,
    resolveCliCaptureScreenResult,

    async resolveCliMeetingFromJoin(report: Fields) {
      const waiting = meeting
      if (!waiting) return
      const { action: meetingAction } = waiting
      const place = await whereIs(report)
      if (meeting === waiting)
        resolveCliCreateMeetingResult({ ok: true, ...place, meetingAction, status: 'in_meeting' })
    },

    resolveCliMeetingFromLeave() {
      if (meeting?.action !== 'end') return
      resolveCliCreateMeetingResult({ ok: true, meetingAction: 'end', status: 'ended' })
    },
  }
}

export const {
  dispatchCliCommand,
  resolveCliCaptureScreenResult,
  resolveCliMeetingFromJoin,
  resolveCliMeetingFromLeave,
} = createCliCommands()
