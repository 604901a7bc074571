import { MeetingInviteType, MeetingSource } from '#common/constants'
import type { Peer } from '#im/cache'
import { IMRoster } from '#im/cache/rosters/roster'

interface Conversation {
  id: string
  type: string
  entity?: Peer
}

/** A meeting that is started from a conversation: its members are invited, and it gets the card. */
export const meetingIn = ({ id, type, entity }: Conversation, chatName = entity?.name) => ({
  inviteType: MeetingInviteType.START_MEETING,
  source: type === 'groupchat' ? MeetingSource.GROUP : MeetingSource.CHAT,
  chatId: id,
  chatType: type,
  chatName,
  vltUserId: entity instanceof IMRoster ? entity.vltUserId : undefined,
})
