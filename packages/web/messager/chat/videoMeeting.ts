import { computed, ref, watch } from 'vue'
import { MeetingInviteType, MeetingSource } from '#common/constants'
import { isAgent } from '#common/ids'
import { newestRequest } from '#common/newestRequest'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { IMRoster } from '#im/cache/rosters/roster'
import { follow } from '#web/base'
import { tenantOf } from './conversationInfo'
import { type OpenChat } from './openChat'
import { canSendMsg } from './otherSide'

/** The button that calls the other side, or invites the group, into a meeting. */
export function useVideoMeeting(openChat: () => OpenChat) {
  const hasMeeting = ref(false)
  const tenant = () => tenantOf(follow(openChat().entity))
  const newest = newestRequest()
  // with each opening, since the service may have been out of reach at the last one
  watch(
    [openChat, tenant],
    async ([, tenantId]) => {
      const isWanted = newest.begin()
      const answer = await pageActions.hasMeetingAuth(tenantId).catch(() => false)
      if (isWanted()) hasMeeting.value = Boolean(answer)
    },
    { immediate: true },
  )

  return {
    canMeet: computed(() => {
      const { id, entity } = openChat()
      const isSomebodyElse = id !== KWIMCache.chat.getUserID() && !isAgent(id)
      return hasMeeting.value && isSomebodyElse && canSendMsg(follow(entity))
    }),
    /** With the chat that was open at the click. */
    startVideoMeeting(chatName: string) {
      const { id: chatId, type: chatType, entity } = openChat()
      const source = chatType === 'groupchat' ? MeetingSource.GROUP : MeetingSource.CHAT
      const vltUserId = entity instanceof IMRoster ? entity.vltUserId : undefined
      const inviteType = MeetingInviteType.START_MEETING
      const place = { chatId, chatType, chatName, vltUserId, source }
      void pageActions.openMeetingChooser({ inviteType, tenantId: tenant(), ...place }).catch(() => {})
    },
  }
}
