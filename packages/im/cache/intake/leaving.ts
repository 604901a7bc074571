import type { IMEvents } from '#im/client'
import { KWIMCache } from '../cache'
import { dropConversation } from '../digests/removal'
import { IMGroup } from '../groups/group'

/** At a start the list may not have come to the group yet. */
async function storedGroup(id: string): Promise<IMGroup | undefined> {
  const row = await KWIMCache.database.digest.getGroupById({ id })
  return row?.id ? Object.assign(new IMGroup(), { id, name: row.name }) : undefined
}

/** The user is no longer in the group, which is gone for him: the chat, what is stored of it, and what he could not send. */
export function leaveGroup(removal: { from: string; to: string }, reason: string): void {
  const { from: id } = removal
  const { callbacks: page, database } = KWIMCache
  const tell = (group?: IMGroup) => page.onKickedOutByGroup?.(group, removal)
  const group = KWIMCache.getGroupManager().KickedOutByGroup(removal)
  if (!group) void storedGroup(id).then(tell, () => tell())
  const isOpen = KWIMCache.getDigestManager().currentId === id
  const conversation = dropConversation(id, 'groupchat', '删除摘要入口 被提出群')
  if (conversation.removed || isOpen) page.onRemoveDigest?.(conversation)
  void database.digest.deleteGroupById({ id }, reason)
  void database.digest.deleteGroupMembers({ groupId: id })
  const messages = KWIMCache.getMessageManager()
  messages.deleteMsgById(id)
  void messages.forgetUnsentOf(id)
  if (group) tell(group)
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
