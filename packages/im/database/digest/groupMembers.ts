/*
 * Stores, reads, changes and deletes the rows of `groupMember`, whose key joins group and member
 * so that one person can be in several groups. Writes run through `report` together with the
 * caller's callbacks, and missing ids are told to `error` before any SQL is sent. Storing a list
 * also passes the robot count to the cache and to `updateGroupInfo`. Inserting issues no deletion
 * of its own, so replacing a list takes `deleteGroupMembers` first.
 */
import { textOf } from '#common/json'
import type { BatchResult, RunResult } from '#constant/channels/database'
import type { DatabaseTools } from '../host'
import { type Outcome, report } from '../outcome'
import { isGiven, listOf, numberOf } from '../values'
import type { Groups } from './groups'
import type { GroupMemberRecord, StoredGroupMember } from './records'

const missingGroup = '群组ID不能为空'
const missingMember = '群组ID、人员不能为空'

export function groupMembers(
  { dbClient, manager, updateCachedGroup }: DatabaseTools,
  { updateGroupInfo }: Pick<Groups, 'updateGroupInfo'>,
) {
  return {
    /** A list is taken for the whole group, whose robots are counted then. */
    async insertGroupMemeber(
      given: GroupMemberRecord | readonly GroupMemberRecord[],
      groupId: string,
      outcome: Outcome = {},
    ) {
      if (!given) return
      // Records without an id must go before the mapping, because `toGroupMemberRow` relies on
      // `idOf` finding one. A missing join date counts as 0 and sorts first.
      const data = listOf(given)
        .filter(member => isGiven(idOf(member)))
        .map(member => toGroupMemberRow(member, groupId))
        .toSorted((left, right) => left.joinDate - right.joinDate)
      // Started here but awaited at the end, so the robot count goes out without waiting for the
      // rows.
      const stored = report(() => manager.insert({ tableName: 'groupMember', data }), outcome)
      // A single record would set the count to 0 or 1 whatever the group already holds.
      if (Array.isArray(given)) {
        const robotNum = data.filter(({ affiliation }) => affiliation === 'none').length
        updateCachedGroup?.({ id: groupId, robotNum })
        await updateGroupInfo({ id: groupId, robotNum })
      }
      await stored
    },

    /** Those who joined first come first. */
    async getGroupMembers({ id, error }: { id: string; error?: Outcome['error'] }) {
      if (id)
        return dbClient.all<StoredGroupMember>(
          'SELECT * FROM groupMember WHERE groupId = @id ORDER BY joinDate',
          { id },
        )
      error?.(missingGroup)
    },

    async deleteGroupMembers({ groupId, ...outcome }: { groupId: string } & Outcome<RunResult>) {
      if (!groupId) return outcome.error?.(missingGroup)
      const sql = 'DELETE FROM groupMember WHERE groupId = @groupId'
      await report(() => dbClient.execDelete(sql, { groupId }), outcome)
    },

    async deleteMemberById({
      groupId,
      memberId,
      ...outcome
    }: { groupId: string; memberId: string | number } & Outcome<RunResult>) {
      if (!groupId || !isGiven(memberId)) return outcome.error?.(missingGroup)
      // The row id already contains the group, so no further condition on `groupId` is needed.
      const id = rowId(groupId, memberId)
      await report(() => dbClient.execDelete('DELETE FROM groupMember WHERE id = @id', { id }), outcome)
    },

    async updateMemberInfo({
      groupId,
      id,
      nickname,
      ...outcome
    }: { groupId: string; id: string | number; nickname: string } & Outcome<RunResult>) {
      if (!groupId || !isGiven(id)) return outcome.error?.(missingMember)
      const sql = 'UPDATE groupMember SET nickname = @nickname WHERE id = @id'
      await report(() => dbClient.execUpdate(sql, { id: rowId(groupId, id), nickname }), outcome)
    },

    /** Makes members administrators, or ends it. */
    async updateMemberAffiliation({
      groupId,
      id: memberIds,
      affiliation,
      assignAdminTime = 0,
      ...outcome
    }: {
      groupId: string
      id: readonly (string | number)[]
      affiliation: string
      /**
       * When left out, 0 is written over any stored time.
       */
      assignAdminTime?: number
    } & Outcome<BatchResult | undefined>) {
      if (!groupId || !memberIds?.length) return outcome.error?.(missingMember)
      const data = memberIds.map(id => ({ id: rowId(groupId, id), affiliation, assignAdminTime }))
      await report(() => manager.update({ tableName: 'groupMember', primaryId: 'id', data }), outcome)
    },
  }
}

const rowId = (groupId: string, memberId: string | number) => `${groupId}_${memberId}`

/**
 * `1002.app.ent` gives `1002`. Without text before the first dot, `member_id` is taken.
 */
const idOf = ({ jid, member_id }: GroupMemberRecord) => textOf(jid).split('.', 1)[0] || member_id

/**
 * `||` replaces null and empty text by the defaults as well, while `jid` and `name` pass through
 * as given.
 */
const toGroupMemberRow = (member: GroupMemberRecord, groupId: string) => ({
  id: rowId(groupId, idOf(member)!),
  jid: member.jid,
  memberId: idOf(member),
  groupId,
  name: member.name,
  affiliation: member.affiliation || '',
  assignAdminTime: member.assignAdminTime || 0,
  dateline: member.dateline || 0,
  joinDate: member.joinDate || 0,
  hidden: numberOf(member.hidden),
  photo: member.photo || member.avatar || '',
  role: member.role || '',
  nickname: member.nickname || '',
})
