import { computed, ref, watch } from 'vue'
import { isClaw } from '#common/ids'
import { newestRequest } from '#common/newestRequest'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { follow, useBusEvents } from '#web/base'
import { meetingIn } from '#web/shared/meetingPlace'
import { tenantOf } from './conversationInfo'
import type { OpenChat } from './openChat'
import { canSendMsg } from './otherSide'

/** The button that calls the other side, or invites the group, into a meeting. */
export function useVideoMeeting(openChat: () => OpenChat) {
  const hasMeeting = ref(false)
  const tenant = () => tenantOf(follow(openChat().entity))
  const newest = newestRequest()
  async function ask() {
    const isWanted = newest.begin()
    const answer = await pageActions.hasMeetingAuth(tenant()).catch(() => false)
    if (isWanted()) hasMeeting.value = Boolean(answer)
  }
  // with each opening, and when the user or the connection comes back: the service may have been out of reach before
  watch([openChat, tenant], ask, { immediate: true })
  useBusEvents({ 'win-focus': () => void ask(), toggleBreakLine: isBroken => void (isBroken || ask()) })

  return {
    canMeet: computed(() => {
      const { id, entity } = openChat()
      const isSomebodyElse = id !== KWIMCache.chat.getUserID() && !isClaw(id)
      return hasMeeting.value && isSomebodyElse && canSendMsg(follow(entity))
    }),
    /** With the chat that was open at the click. */
    startVideoMeeting(chatName: string) {
      const request = { tenantId: tenant(), ...meetingIn(openChat(), chatName) }
      void pageActions.openMeetingChooser(request).catch(() => {})
    },
  }
}
