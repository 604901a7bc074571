import type { IMEvents } from '#im/client'
import { KWIMCache } from '../cache'
import { dropConversation } from '../digests/removal'

/** The user is no longer in the group, which is gone for him: the chat, what is stored of it, and what he could not send. */
export function leaveGroup(removal: { from: string; to: string }, reason: string): void {
  const { from: id } = removal
  const { callbacks: page, database } = KWIMCache
  const group = KWIMCache.getGroupManager().KickedOutByGroup(removal)
  const isOpen = KWIMCache.getDigestManager().currentId === id
  const conversation = dropConversation(id, 'groupchat', '删除摘要入口 被提出群')
  if (conversation.removed || isOpen) page.onRemoveDigest?.(conversation)
  void database.digest.deleteGroupById({ id }, reason)
  void database.digest.deleteGroupMembers({ groupId: id })
  const messages = KWIMCache.getMessageManager()
  messages.deleteMsgById(id)
  void messages.forgetUnsentOf(id)
  page.onKickedOutByGroup?.(group, removal)
}

/** Somebody was removed from a group: another member, or the user. */
export const onKickedOutGroup: IMEvents['onKickedOutGroup'] = removal => {
  const { from: id, to } = removal
  const { callbacks: page, chat, database } = KWIMCache
  KWIMCache.getGroupManager().changes.note(id)
  if (!to || to === chat.getUserID()) return leaveGroup(removal, 'onKickedOutGroup')
  const group = KWIMCache.getGroupManager().KickedOutByGroup(removal)
  void database.digest.deleteMemberById({ groupId: id, memberId: to })
  if (group) void database.digest.updateGroupInfo({ id, numberOfMembers: group.numberOfMembers })
  page.onKickedOutGroupOther?.(group, removal)
}
