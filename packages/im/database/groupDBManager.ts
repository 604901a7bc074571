import { fromGroupInfoRow } from './digest/groupRow'
import type { StoredGroup, StoredGroupRecord } from './digest'
import type { DatabaseTools } from './host'
import { report } from './outcome'
import { isGiven, listOf } from './values'

/** What the group business service knows of a group. */
export interface GroupBusinessRecord {
  /** The group's id at the IM service. */
  imGroupId: string
  gid?: string | number
  groupType?: number | string
  /** The group's space. */
  qzId?: string | number
  ytenantId?: string
  businessId?: string
  groupLabelId?: string
  superFlag?: number | boolean
}

/** The group columns that come from the group business service. */
export const groupDBManager = ({ dbClient, manager }: DatabaseTools) => ({
  /** Of groups that are not stored nothing is kept. */
  async updateGroupCate(given: GroupBusinessRecord | readonly GroupBusinessRecord[]) {
    if (!given) return
    const data = listOf(given).map(group => ({
      id: group.imGroupId,
      gid: group.gid,
      groupType: group.groupType,
      spaceId: isGiven(group.qzId) ? String(group.qzId) : null,
      ytenantId: group.ytenantId,
      businessId: group.businessId,
      groupLabelId: group.groupLabelId,
      superFlag: Number(group.superFlag) || 0,
    }))
    return report(() => manager.update({ tableName: 'groupInfo', primaryId: 'id', data }))
  },

  /** An empty record for a group that is not stored, or cannot be read. */
  async getGroupByGid({ gid }: { gid: string | number }): Promise<Partial<StoredGroupRecord>> {
    const find = async () => {
      const row = await dbClient.get<StoredGroup>('SELECT * FROM groupInfo WHERE gid = @gid', { gid })
      return row && fromGroupInfoRow(row)
    }
    return (await report(find, {}, { message: '读取本地群组失败', extra: { gid } })) ?? {}
  },

  /** The labels that groups have; null stands for those without one. */
  getGroupLabel: () =>
    dbClient.all<Pick<StoredGroup, 'groupLabelId'>>('SELECT DISTINCT groupLabelId FROM groupInfo'),

  /** Marks super groups. */
  async updateGroupSuperFlag({ ids }: { ids: readonly string[] }) {
    if (!ids?.length) return
    const data = ids.map(id => ({ id, superFlag: 1 }))
    return report(() => manager.update({ tableName: 'groupInfo', primaryId: 'id', data }))
  },
})
