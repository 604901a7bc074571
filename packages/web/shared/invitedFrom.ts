import { isRobot } from '#common/ids'
import { getVltIdsByMemberIds } from '#http/callbacks/memberIds'
import type { IMGroup } from '#im/cache/groups/group'

/** Everybody in the group, as the calendar names those who are invited. */
export async function invitedFrom(group: IMGroup) {
  const members = group.getAll().filter(({ id }) => !isRobot(id))
  const userIds = await getVltIdsByMemberIds(members.map(({ id }) => id))
  return members.map(({ id, roster }) => ({
    avatar: roster?.photo,
    userName: roster?.name,
    vltUserId: userIds[id],
  }))
}
