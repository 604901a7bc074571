import { vuexBridge } from '#common/vuexBridge'
import { type IMGroup } from '#im/cache/groups/group'

/** By what the services know a group, and who asks. */
export function groupRequest(group: IMGroup) {
  const { token, sign } = vuexBridge.getLogonUser() ?? {}
  return {
    token,
    sign,
    to: group.id,
    gid: group.getGid(),
    qz_id: group.getSpaceId(),
    isGeneralGroup: !group.isInnerGroup() && !group.isProjectGroup() && !group.isCoopGroup(),
  }
}
