import { onBeforeUnmount, onMounted, toRef } from 'vue'
import { MeetingInviteType, MeetingSource, MeetingType } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { whenIdle } from '#common/idle'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { Toast, oneAtATime } from '#web/base'
import { CallAnswer, answerCall } from './callAnswer'
import type { CallInfo, CallState } from './showMeetingCallPanel'

const volume = 0.6
/** Nobody calls longer: the word that the caller has given up was lost. */
const longestRing = 120_000
/** So long one can still say why. */
const declinedTime = 5000
const longestReply = 20

/** What the called does: he comes, or declines and may say why. */
export function useMeetingCall(call: CallInfo, state: CallState, close: () => void) {
  const showRejectDialog = toRef(state, 'isWriting')
  const player = new Audio('audio/video_call_ring.ogg')
  player.volume = volume
  // the page may not sound before the user has done something there
  onMounted(() => void player.play().catch(() => {}))

  let closing = setTimeout(close, longestRing)
  onBeforeUnmount(() => {
    player.pause()
    clearTimeout(closing)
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

  /** Who cannot get in sees the call again, as long as it lasts. */
  const [handleAccept, isAccepting] = oneAtATime(async () => {
    player.pause()
    const { meetingCode, joinUrl } = call
    const isOnHisWay = await pageActions
      .startVideoMeeting({
        openType: MeetingType.TENCENT,
        inviteType: MeetingInviteType.JOIN_MEETING,
        source: MeetingSource.DIALOG,
        meetingCode,
        joinUrl,
      })
      .catch(() => false)
    if (isOnHisWay === false) return
    answerCall(call.meetingId, CallAnswer.accepted)
    close()
  })

  return {
    showRejectDialog,
    longestReply,
    rejectReason: ['我现在不方便接听。', '正在开会，稍后联系你。', '稍等，马上到。'].map(text => lang(text)),
    sendMessage,

    isAccepting,
    handleAccept,
    handleReject() {
      state.stage = 2
      player.pause()
      answerCall(call.meetingId, CallAnswer.declined)
      clearTimeout(closing)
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
