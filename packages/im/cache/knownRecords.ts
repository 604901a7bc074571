import type { KnownRecords } from '#http/knownRecords'
import { KWIMCache } from './cache'
import type { IMGroup } from './groups/group'

function kindOf(group: IMGroup) {
  if (group.isInnerGroup()) return 'inner'
  if (group.isProjectGroup()) return 'project'
  return group.isCoopGroup() ? 'cooperation' : 'other'
}

/** What the cache can tell the service layer, and saves it from asking. */
export const knownRecords: KnownRecords = {
  findGroup(id) {
    const group = KWIMCache.getGroupManager().get(id)
    return group && { kind: kindOf(group), gid: group.getGid(), businessId: group.businessId }
  },

  findVltUserId: id => KWIMCache.getRosterManager().get(id)?.vltUserId || undefined,

  keepVltUserIds(ids) {
    const rosters = KWIMCache.getRosterManager()
    for (const [id, vltUserId] of Object.entries(ids)) rosters.updateCache({ id, vltUserId, updateDB: true })
  },
}
