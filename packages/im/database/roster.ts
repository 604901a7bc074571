import type { RunResult } from '#constant/channels/database'
import type { Row } from '#constant/dbSchema'
import { batchedRows } from './batchedRows'
import type { DatabaseTools } from './host'
import { type Outcome, report } from './outcome'
import { contains } from './statements'
import { getSpellName } from './tableNames'
import { updateRow } from './updateRow'
import { jsonOf, listOf, rowOf } from './values'

export interface FriendRecord {
  id: string
  name?: string
  photo?: string
  rosterRemark?: string
  /** "both" once both sides have agreed. */
  subscription?: string
  ask?: number
  recv?: number
}

export type FoundFriend = Pick<Row<'friend'>, 'name' | 'photo'> & { id: string }

export type StoredContact = Row<'roster'> & { id: string }
export type ContactRecord = { id: string } & { [Column in keyof StoredContact]?: unknown }

interface WorkStatus {
  id: string | number
  workStatus: unknown
}

/** The contact roster and friends. */
export function roster(tools: DatabaseTools) {
  const { dbClient, manager } = tools
  const { read, write, hurry } = batchedRows<StoredContact>('roster', tools)
  return {
    /** Replaces whole rows. */
    async insertFriends(given: FriendRecord | readonly FriendRecord[]) {
      if (!given) return
      const data = listOf(given).map(friend => ({
        ...rowOf('friend', friend),
        ...getSpellName(friend, tools),
      }))
      await report(() => manager.insert({ tableName: 'friend', data }))
    },

    /** Those on whom both sides have agreed, as the service told of them last. */
    getFriends: () =>
      dbClient.all<FoundFriend>("SELECT id, name, photo FROM friend WHERE subscription = 'both'"),

    /** By a part of the name or of its spelling. */
    async searchFrieds({ keyword, ...outcome }: { keyword: string } & Outcome<FoundFriend[]>) {
      if (!keyword) return
      const columns = ['name', 'initial', 'integrated'].map(column => contains(column, 'keyword', keyword))
      const sql = `SELECT id, name, photo FROM friend
        WHERE subscription = 'both' AND (${columns.map(column => column.sql).join(' OR ')})`
      await report(() => dbClient.all<FoundFriend>(sql, columns[0]!.values), outcome, {
        message: '读取本地数据库失败',
      })
    },

    /** Replaces whole rows. */
    insertRoster(given: ContactRecord | readonly ContactRecord[]) {
      if (given)
        write(
          listOf(given).map(contact => ({ ...rowOf('roster', contact), dateline: contact.dateline || 0 })),
        )
    },
    getRosterInfo: read,
    hurryRosterInfos: hurry,
    getAllRoster: () => dbClient.all<StoredContact>('SELECT * FROM roster'),

    async updateWorkStatus(given: WorkStatus | readonly WorkStatus[]) {
      if (!given) return
      const data = listOf(given).map(({ id, workStatus }) => ({
        id: String(id),
        workStatus: jsonOf(workStatus),
      }))
      await report(() => manager.update({ tableName: 'roster', primaryId: 'id', data }))
    },

    /** Sets the given columns of one contact. */
    async updateRosterInfo(contact: ContactRecord & Outcome<RunResult>) {
      await updateRow(dbClient, 'roster', contact, { failure: '更新人员信息到数据库失败' })
    },
  }
}
