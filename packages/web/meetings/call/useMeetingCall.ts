import { onBeforeUnmount, onMounted, ref } from 'vue'
import { MeetingInviteType, MeetingSource, MeetingType } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { whenIdle } from '#common/idle'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { Toast } from '#web/base'
import { CallAnswer } from './callAnswer'
import { type CallInfo, type CallState } from './showMeetingCallPanel'

const volume = 0.6
/** So long one can still say why. */
const declinedTime = 5000
const longestReply = 20

/** What the called does: he comes, or declines and may say why. */
export function useMeetingCall(call: CallInfo, state: CallState, close: () => void) {
  const showRejectDialog = ref(false)
  const player = new Audio('audio/video_call_ring.ogg')
  player.volume = volume
  // the page may not sound before the user has done something there
  onMounted(() => void player.play().catch(() => {}))

  let closing: ReturnType<typeof setTimeout> | undefined
  onBeforeUnmount(() => {
    player.pause()
    clearTimeout(closing)
  })

  const answer = (result: (typeof CallAnswer)['accepted' | 'declined']) =>
    void serviceApi.meetingCenter.responseMeetingCall({
      tenantId: vuexBridge.getTenantId(),
      meetingId: call.meetingId,
      result,
    })

  function sendMessage(content: string) {
    KWIMCache.getMessageManager().sendTextMessage({
      to: call.inviterId,
      type: 'chat',
      content,
      success: () =>
        whenIdle(() => {
          $eventbus.$emit('updateDigestList', { id: call.inviterId, type: 'chat', stick: true })
          Toast(lang('发送成功'))
        }),
    })
    close()
  }

  return {
    showRejectDialog,
    longestReply,
    rejectReason: ['我现在不方便接听。', '正在开会，稍后联系你。', '稍等，马上到。'].map(text => lang(text)),
    sendMessage,

    handleAccept() {
      player.pause()
      const { meetingCode, joinUrl } = call
      void pageActions.startVideoMeeting({
        openType: MeetingType.TENCENT,
        inviteType: MeetingInviteType.JOIN_MEETING,
        source: MeetingSource.DIALOG,
        meetingCode,
        joinUrl,
      })
      answer(CallAnswer.accepted)
      close()
    },
    handleReject() {
      state.stage = 2
      player.pause()
      answer(CallAnswer.declined)
      closing = setTimeout(close, declinedTime)
    },
    /** From now on it stays until he is done. */
    sendRejectMessage() {
      state.stage = 3
      clearTimeout(closing)
    },
    onRejectConfirm({ reasonText }: { reasonText: string }) {
      if (!reasonText.trim()) return void Toast(lang('请输入拒绝理由'))
      showRejectDialog.value = false
      sendMessage(reasonText)
    },
  }
}
