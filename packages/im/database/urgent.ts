import type { Row } from '#constant/dbSchema'
import type { DatabaseTools } from './host'
import type { StoredMessage } from './message'
import { report } from './outcome'
import { selectByIds } from './selectByIds'
import { MESSAGE_URGENT } from './tableNames'
import { columnValues, listOf, rowOf } from './values'

/** "ding": the user made the message urgent, "beding": somebody else did, for the user. */
export type UrgentFlag = 'ding' | 'beding'

export interface UrgentRecord {
  /** The message's packet id. */
  id: string
  /** The conversation, and its kind. */
  oppositeId?: string
  type?: string
  unreadNum?: number
  /** When the message was made urgent, in milliseconds since 1970. */
  urgentTs?: number
  senderId?: string
  flag?: string
  /** Who has read it and who has not: lists, or their JSON text. */
  unreadList?: unknown
  readList?: unknown
}

/** The lists are JSON text. */
export type StoredUrgent = Row<'messageUrgent'> & { id: string; unreadList: string; readList: string }

type UrgentMessage = StoredUrgent &
  Pick<StoredMessage, 'content' | 'contentType' | 'ts' | 'sender' | 'sessionVersion' | 'receiver'>

const window = 7 * 24 * 60 * 60 * 1000
const messageColumns = 'm.content, m.contentType, m.ts, m.sender, m.sessionVersion, m.receiver'
/** A message that is revoked, or not stored, is urgent no more. */
const joined = 'messageUrgent u JOIN newMessage m ON m.id = u.id AND m.contentType <> 13'
const unread = "u.flag = 'beding' AND u.unreadNum > 0 AND u.urgentTs > @since"

/** Urgent messages of the last seven days. */
export function urgent({ dbClient, manager, clock }: DatabaseTools) {
  const since = () => clock.now() - window
  const update = async (data: readonly object[]) =>
    manager.update({ tableName: MESSAGE_URGENT, primaryId: 'id', data })

  return {
    /** Replaces whole rows. */
    async insertUrgent(given: UrgentRecord | readonly UrgentRecord[]) {
      if (!given) return
      const data = listOf(given).map(toUrgentRow)
      await report(() => manager.insert({ tableName: MESSAGE_URGENT, data }))
    },

    /** Sets the columns of the first record on all of them. */
    async updateUrgent(given: readonly UrgentRecord[]) {
      const data = (given ?? []).map(columnValues)
      await report(() => update(data), {}, { message: '更新加急消息失败' })
    },

    /** With their messages, the latest message first. */
    queryAllUrgent: ({ flag = 'beding' }: { flag?: UrgentFlag } = {}) =>
      dbClient.all<UrgentMessage & Pick<StoredMessage, 'atMe'>>(
        `SELECT u.*, ${messageColumns}, m.atMe FROM ${joined}
         WHERE u.flag = @flag AND u.urgentTs > @since ORDER BY m.ts DESC`,
        { flag, since: since() },
      ),

    /** What others want the user to read, with the messages; the latest demand first. */
    queryUreadUrgent: () =>
      dbClient.all<UrgentMessage>(
        `SELECT u.*, ${messageColumns} FROM ${joined} WHERE ${unread} ORDER BY u.urgentTs DESC`,
        { since: since() },
      ),

    queryCount: () =>
      dbClient.get<{ count: number }>(`SELECT count(*) AS count FROM ${joined} WHERE ${unread}`, {
        since: since(),
      }),

    /** What the user has not read of a conversation, whether its messages are stored or not. */
    async queryDigestUrgent({ oppositeId }: { oppositeId: string }) {
      if (!oppositeId) return
      const sql = `SELECT u.* FROM messageUrgent u WHERE u.oppositeId = @oppositeId AND ${unread}`
      return dbClient.all<StoredUrgent>(sql, { oppositeId, since: since() })
    },

    async queryUrgentByIds(ids: readonly string[]) {
      if (!ids) return
      const start = since()
      const rows = await selectByIds<StoredUrgent>(dbClient, MESSAGE_URGENT, ids)
      return rows.filter(({ urgentTs }) => Number(urgentTs) > start)
    },

    async updateReadNum({ ids, unreadNum = 0 }: { ids: readonly string[]; unreadNum?: number }) {
      if (ids) return update(ids.map(id => ({ id, unreadNum })))
    },

    /** Of what others want the user to read in a conversation. */
    async updateWithOppositeId({ oppositeId, unreadNum = 0 }: { oppositeId: string; unreadNum?: number }) {
      if (!oppositeId) return
      const sql =
        "UPDATE messageUrgent SET unreadNum = @unreadNum WHERE oppositeId = @oppositeId AND flag = 'beding'"
      return dbClient.execUpdate(sql, { oppositeId, unreadNum })
    },

    deleteUrgentMessage: async (id: string) =>
      dbClient.execDelete('DELETE FROM messageUrgent WHERE id = @id', { id }),
  }
}

const toUrgentRow = (record: UrgentRecord) => ({
  ...rowOf(MESSAGE_URGENT, record),
  unreadNum: record.unreadNum || 0,
  senderId: record.senderId || '',
  unreadList: listText(record.unreadList),
  readList: listText(record.readList),
})

const listText = (list: unknown) => (typeof list === 'string' ? list : JSON.stringify(list ?? []))
