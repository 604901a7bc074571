import { appConfig } from '#common/appConfig'
import { $eventbus } from '#common/eventbus'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { oneAtATime } from '#web/base'

/** Tells the service how an answer was liked; the service sends the card again with what was chosen. */
export function useFeedback(message: () => IMMessage) {
  // refused or not, he may choose again
  const [send, isSending] = oneAtATime((feedback: Parameters<typeof serviceApi.pile.feedbackAns>[0]) =>
    serviceApi.pile.feedbackAns(feedback).catch(() => {}),
  )

  return (like: boolean, { url, needInput }: Fields, contextId: unknown) => {
    const { id, from, fromRoster, opposite, data } = message()
    const robotId = fromRoster?.id
    if (isSending.value || !robotId) return
    const answer = (robot: object | undefined) => {
      const user = vuexBridge.getLogonUser() ?? {}
      const feedback = {
        like,
        url: textOf(url),
        accessToken: user.token,
        sign: user.sign,
        contextId,
        from: robotId,
        to: KWIMCache.chat.getJIDUtil().getNode(opposite?.id ?? from?.id ?? ''),
        tenantId: textOf(fieldsOf(robot).ytenantId),
        packetId: id,
        customData: JSON.stringify(fieldsOf(data.extend).customData),
        vltAccessToken: user.vlt_access_token,
        comment: '',
        content: data.content,
        memberId: user.member_id,
        vltUserId: user.vlt_user_id,
      }
      if (like || !needInput) return void send(feedback)
      $eventbus.$emit('onOpenLocalHtml', {
        ...feedback,
        pageType: 'dislickFeedback',
        host: appConfig.dovHost,
      })
    }
    $eventbus.$emit('onGetRobotInfo', { robotId, callback: answer })
  }
}
