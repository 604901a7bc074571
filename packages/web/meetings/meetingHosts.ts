import { MeetingInviteType, MeetingSource } from '#common/constants'
import { fieldsOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { Toast, loadingControl } from '#web/base'

const isFromChat = (source: unknown) => source === MeetingSource.CHAT || source === MeetingSource.GROUP

/** The provider's program has signed in, was asked to invite somebody, or could not start. */
export async function onZhumuCallback(event: unknown) {
  const { type, code, meetingId, extend } = fieldsOf(fieldsOf(event).data)
  if (code === 0 && type === 'AuthResult') {
    loadingControl.close()
    const meeting = fieldsOf(extend)
    const isStarted = Number(meeting.inviteType ?? -1) === MeetingInviteType.START_MEETING
    if (isFromChat(meeting.source) && isStarted) await pageActions.sendZhumuCard(meeting)
  }
  if (type === 'inviteClick') {
    const senderName = vuexBridge.getLogonUser()?.name
    // the invitation finds the address of such a meeting by its id
    await pageActions.inviteMember({ meetingId, senderName, password: '', extendType: 'liveMessage' })
  }
  if (code === 1 && type === 'SDKError') {
    loadingControl.close()
    Toast(lang('视频会议初始化失败。若已安装瞩目客户端，请退出瞩目客户端后重试。'))
  }
}
