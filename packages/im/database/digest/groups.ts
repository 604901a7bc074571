/*
 * Stores, reads, changes and deletes the rows of `groupInfo`. Records pass through
 * `toGroupInfoRow` when stored and `fromGroupInfoRow` when one group is read, while the list hands
 * out raw rows. Partial changes go through `updateRow` and touch only the columns given, so they
 * suit a group that is already stored.
 */
import { logger } from '#common/logger'
import type { RunResult } from '#constant/channels/database'
import type { DatabaseTools } from '../host'
import { type Outcome, report } from '../outcome'
import { updateRow } from '../updateRow'
import { listOf } from '../values'
import { fromGroupInfoRow, toGroupInfoRow } from './groupRow'
import type { GroupInfoRecord, StoredGroup, StoredGroupRecord } from './records'

export type Groups = ReturnType<typeof groups>

/** A group as `getGroupById` gives it. */
type GroupWithSettings = Omit<StoredGroupRecord, 'roomSetting'> & { roomSetting: Record<string, unknown> }

export function groups(tools: DatabaseTools) {
  const { dbClient, manager } = tools
  return {
    /** Replaces whole rows, and with them what `updateGroupCate` has stored. */
    async insertGropinfo(
      given: GroupInfoRecord | readonly GroupInfoRecord[],
      { success }: { success?: () => void } = {},
    ) {
      if (!given) return
      // The rows are built inside the function given to `report`, so an error thrown while mapping
      // arises there too, and not before it.
      const store = async () => {
        const data = listOf(given).map(group => toGroupInfoRow(group, tools))
        await manager.insert({ tableName: 'groupInfo', data })
      }
      await report(store, { success })
    },

    /** An empty record for a group that is not stored. */
    async getGroupById(given: { id: string }): Promise<Partial<GroupWithSettings> | undefined> {
      // No argument gives undefined, while an unknown id gives `{}`. Broken JSON in a column
      // rejects the promise, since nothing here catches it.
      if (!given) return
      const row = await dbClient.get<StoredGroup>('SELECT * FROM groupInfo WHERE id = @id', { id: given.id })
      if (!row) return {}
      return {
        ...fromGroupInfoRow(row),
        roomSetting: JSON.parse(row.roomSetting || '{}') as Record<string, unknown>,
        manualCustomer: row.manualCustomer || 'end',
      }
    },

    /** As they are stored. */
    getGroupList: () => dbClient.all<StoredGroup>('SELECT * FROM groupInfo'),

    /** Sets the given columns of one group. */
    updateGroupInfo: (group: Partial<Record<keyof StoredGroup, unknown>> & Outcome<RunResult>) =>
      updateRow(dbClient, 'groupInfo', group, { failure: '更新群组信息到数据库失败' }),

    async deleteGroupById({ id, ...outcome }: { id: string } & Outcome<RunResult>, reason?: string) {
      if (!id) return outcome.error?.('群组ID不能为空')
      // The reason goes to the log alone; the deletion and the callbacks do not see it.
      logger.info({ message: '删除群组信息', extra: { id, stack: reason } })
      await report(() => dbClient.execDelete('DELETE FROM groupInfo WHERE id = @id', { id }), outcome)
    },
  }
}
