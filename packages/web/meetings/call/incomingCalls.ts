import { fieldsOf, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import type { Push } from '#common/records'
import { askShell, runCommand } from '#common/shell'
import { comeForward } from '#web/base'
import { CallAnswer, answerCall } from './callAnswer'
import { type ShownCall, showMeetingCallPanel } from './showMeetingCallPanel'

let ringing: ShownCall | undefined
/** The meeting of the call whose panel comes next. */
let coming = ''
/** A call may be withdrawn before its panel is there. */
const calls = newestRequest()

/** Only while it rings: who has declined may be choosing his reply. */
export function closeIncomingCall(): void {
  if (ringing?.stage !== 1) return
  ringing.close()
  ringing = undefined
}

async function ring(push: Push) {
  const attributes = fieldsOf(push.attributes)
  const call = {
    inviterId: textOf(attributes.inviterId),
    meetingId: textOf(attributes.meetingId),
    meetingCode: textOf(attributes.meetingCode),
    joinUrl: textOf(attributes.joinUrl),
  }
  const isWanted = calls.begin()
  coming = call.meetingId
  const { tencentCode, zhumuCode } = fieldsOf(await askShell('inZhumuOrTencent-meeting'))
  if (numberIn(tencentCode)) {
    return answerCall(call.meetingId, CallAnswer.busy)
  }
  if (numberIn(zhumuCode) || !isWanted()) return
  closeIncomingCall()
  ringing = showMeetingCallPanel(call)
  await comeForward()
}

const growl = ({ attributes }: Push) =>
  void runCommand('notification-growl', {
    title: lang('视频会议消息提醒'),
    message: textOf(fieldsOf(attributes).message),
    onclick() {},
  })

const handlers: Partial<Record<string, (push: Push) => unknown>> = {
  desktopMessage: ring,
  desktopMessageRemove({ attributes }) {
    // an earlier caller gives up while another one rings
    const meetingId = textOf(fieldsOf(attributes).meetingId)
    const isMeant = (other?: string) => !meetingId || meetingId === other
    if (isMeant(coming)) calls.drop()
    if (isMeant(ringing?.meetingId)) closeIncomingCall()
  },
  desktopMessageRefuse: growl,
  desktopMessageBusy: growl,
  desktopMessageNoResponse: growl,
}

/** Somebody calls the user into a meeting, no longer does, or has answered his call. */
export async function handleMeetingDesktopMessage(push: Push): Promise<void> {
  // codes and links open the meeting to whoever reads them
  logger.info({ message: '视频会议提醒数据', extra: { category: push.category } })
  await handlers[textOf(push.category)]?.(push)
}
