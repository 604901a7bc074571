import type { IMEvents } from '#im/client'
import { KWIMCache } from '../cache'
import { dropConversation } from '../digests/removal'

/** Somebody was removed from a group: another member, or the user, for whom the group is then gone. */
export const onKickedOutGroup: IMEvents['onKickedOutGroup'] = removal => {
  const { from: id, to } = removal
  const { callbacks: page, chat, database } = KWIMCache
  const group = KWIMCache.getGroupManager().KickedOutByGroup(removal)
  if (to && to !== chat.getUserID()) {
    void database.digest.deleteMemberById({ groupId: id, memberId: to })
    if (group) void database.digest.updateGroupInfo({ id, numberOfMembers: group.numberOfMembers })
    return page.onKickedOutGroupOther?.(group, removal)
  }

  const conversation = dropConversation(id, 'groupchat', '删除摘要入口 被提出群')
  if (conversation.removed) page.onRemoveDigest?.(conversation)
  void database.digest.deleteGroupById({ id }, 'onKickedOutGroup')
  void database.digest.deleteGroupMembers({ groupId: id })
  KWIMCache.getMessageManager().deleteMsgById(id)
  page.onKickedOutByGroup?.(group, removal)
}
