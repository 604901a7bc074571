import { textOf } from '#common/json'
import { lang } from '#common/language'
import { isError, serviceApi } from '#http'
import type { StartedMeeting } from '#http/meetingCenter'
import { KWIMCache } from '#im/cache'
import { customDataOf } from '#im/client/cards'
import { Toast } from '#web/base'
import { insist } from '#http/insist'

/** Calls whoever belongs to the chat where the meeting began. The user learns when nobody was called. */
export async function callOthers(meeting: StartedMeeting): Promise<void> {
  const { chatId, chatType, meeting_code: code } = meeting
  /** A group gets one card, also when the service's answer was lost. */
  const hasCard = () =>
    chatType === 'groupchat' &&
    KWIMCache.getMessageManager()
      .getMessageList(chatId)
      .some(({ data }) => textOf(customDataOf(data.extend).meetingId) === code)
  const reply = await insist(async () =>
    hasCard() ? undefined : serviceApi.meetingCenter.afterCreateCall(meeting),
  )
  if (isError(reply) && chatId && !hasCard()) Toast(lang('邀请发送失败'))
}
