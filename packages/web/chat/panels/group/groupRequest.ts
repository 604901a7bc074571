import { vuexBridge } from '#common/vuexBridge'
import type { IMGroup } from '#im/cache/groups/group'

/** By what the services know a group, and who asks. */
export function groupRequest(group: IMGroup) {
  const { token, sign } = vuexBridge.getLogonUser() ?? {}
  return {
    token,
    sign,
    to: group.id,
    gid: group.getGid(),
    qz_id: group.getSpaceId(),
  }
}

/** The business services know nothing of it: some requests name it by its messaging id alone. */
export const isGeneralGroup = (group: IMGroup): boolean =>
  !group.isInnerGroup() && !group.isProjectGroup() && !group.isCoopGroup()

/** Why nothing was sent: the user had the role when the button was drawn. */
export const lostRole = (group: IMGroup): string | undefined =>
  group.isManagedByMyself() ? undefined : '您已不是该群的管理员'

export const lostOwnership = (group: IMGroup): string | undefined =>
  group.isMyselfOwner() ? undefined : '您已不是群主'
