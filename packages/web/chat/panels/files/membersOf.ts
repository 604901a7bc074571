import { KWIMCache } from '#im/cache'
import type { IMGroup } from '#im/cache/groups/group'
import type { IMGroupMember } from '#im/cache/groups/groupMember'

/** All members of a group; of a large one the cache first knows some. Without the service, those that are known. */
export const membersOf = (group: IMGroup) =>
  new Promise<readonly IMGroupMember[]>(resolve =>
    KWIMCache.getGroupManager().getGroupMembers({
      id: group.id,
      success: ({ array }) => resolve([...array]),
      error: () => resolve([...group.array]),
    }),
  )
