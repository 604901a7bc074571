import { ASSISTANTS } from '#common/ids'
import { fieldsOf } from '#common/json'
import type { RunResult } from '#constant/channels/database'
import type { DatabaseTools } from '../host'
import { type Outcome, logged, report } from '../outcome'
import { bindList } from '../statements'
import { updateRow } from '../updateRow'
import { contentText, listOf, rowOf } from '../values'
import type { ConversationRecord, StoredConversation } from './records'

interface FirstRows {
  pinned?: readonly string[]
  limit?: number
}

const isListed = "state IS NOT 'remove' AND lastMessage <> ''"

/** The service does not know which unread messages the user does not see. */
const allHidden = `json_patch(
  coalesce((SELECT unreadNotVisibleMsgIds FROM digest WHERE id = @id AND json_valid(unreadNotVisibleMsgIds)), '{}'),
  @unreadNotVisibleMsgIds)`

/** A message has come since the service listed the conversation, and made a newer row of it. */
const isOlder = `EXISTS (SELECT 1 FROM digest
  WHERE id = @id AND sessionVersion > @sessionVersion AND @state IS NOT 'remove')`

export function conversations({ dbClient, manager }: DatabaseTools) {
  const updateColumn = ['lastMessage', 'sessionVersion', 'dateline', 'contentType']
  /** The first of a conversation may make its row, the last one stays in it; those between leave no trace. */
  const upsert = dbClient.gathered(async (records: ConversationRecord[]) => {
    const firsts = new Map(records.toReversed().map(record => [record.id, record]))
    const lasts = new Map(records.map(record => [record.id, record]))
    const data = [...new Set([...firsts.values(), ...lasts.values()])].map(toDigestRow)
    await report(() => manager.insert({ tableName: 'digest', data, updateColumn }))
  })

  return {
    /** Replaces whole rows, but for newer ones. `success` gets the first one, once all are stored. */
    async insertDigest(
      given: ConversationRecord | readonly ConversationRecord[],
      success?: (first?: object) => void,
      error?: Outcome['error'],
    ) {
      if (!given) return
      const data = listOf(given).filter(hasId).map(toDigestRow)
      const store = async () => {
        await manager.insert({
          tableName: 'digest',
          data,
          values: { unreadNotVisibleMsgIds: allHidden },
          unless: isOlder,
        })
        return data[0]
      }
      await report(store, { success, error })
    },

    /** The conversations that the list shows, the latest first: all of them, or the `pinned` and so many others. */
    getDigest({ pinned = [], limit = -1, ...outcome }: FirstRows & Outcome<StoredConversation[]>) {
      const ids = bindList('id', pinned)
      const sql = `SELECT * FROM digest WHERE ${isListed}
        ORDER BY id IN (${ids.sql}) DESC, lastContactTime DESC LIMIT @limit`
      return report(() => dbClient.allOrFail<StoredConversation>(sql, { ...ids.values, limit }), outcome, {
        message: '读取本地数据库失败',
      })
    },

    /** The ids of all of those. Their rows would be megabytes in one answer. */
    async getDigestIds() {
      const sql = `SELECT id FROM digest WHERE ${isListed} ORDER BY lastContactTime DESC`
      return (await dbClient.allOrFail<{ id: string }>(sql)).map(({ id }) => id)
    },

    /** Those of them that the list still shows. */
    getDigestsByIds(given: readonly string[]) {
      const ids = bindList('id', given)
      const sql = `SELECT * FROM digest WHERE id IN (${ids.sql}) AND ${isListed} ORDER BY lastContactTime DESC`
      return dbClient.allOrFail<StoredConversation>(sql, ids.values)
    },

    /** Another last message. */
    async updateDigest({
      room,
      content,
      sessionVersion,
      dateline,
      contentType,
      success,
      error,
    }: {
      room: string
      content: unknown
      sessionVersion: number
      dateline: number
      contentType: number
    } & Outcome<RunResult>) {
      const values = { room, lastMessage: contentText(content), sessionVersion, dateline, contentType }
      const update = () =>
        dbClient.execUpdate(
          `UPDATE digest SET lastMessage = @lastMessage, sessionVersion = @sessionVersion, dateline = @dateline,
             contentType = @contentType WHERE id = @room`,
          values,
        )
      const failed = logged({ message: '更新摘要消息到数据库失败', extra: { room } }, error)
      return report(update, { success, error: failed })
    },

    async deleteDigest({ id, ...outcome }: { id: string } & Outcome<RunResult>) {
      if (!id) return outcome.error?.('ID 不能为空')
      await report(() => dbClient.execDelete('DELETE FROM digest WHERE id = @id', { id }), outcome)
    },

    /** Never moves back, in whatever order the calls come. */
    async updateReadVersion({
      room,
      readedVersion,
      success,
      error,
    }: { room: string; readedVersion: number } & Outcome<RunResult>) {
      const sql =
        'UPDATE digest SET readedVersion = @readedVersion WHERE id = @room AND readedVersion < @readedVersion'
      const failed = logged({ message: '更新摘要已读版本失败', extra: { room } }, error)
      return report(() => dbClient.execUpdate(sql, { room, readedVersion }), { success, error: failed })
    },

    /** A conversation that is stored already takes only the last message, with its version, time and kind. */
    async insertOrUpdateDigest(conversation: ConversationRecord) {
      if (hasId(conversation)) await upsert(conversation)
    },

    /** Sets the given columns of one conversation. */
    updateDigestInfo: (
      conversation: Partial<Record<keyof StoredConversation, unknown>> & Outcome<RunResult>,
    ) =>
      updateRow(dbClient, 'digest', withMessageText(conversation), { failure: '更新摘要信息到数据库失败' }),

    /** The unread messages that the user does not see, as message id → session version. */
    async updateDigestUnreadNotVisibleMsgIds({
      room,
      unreadNotVisibleMsgIds,
      success,
      error,
    }: { room: string; unreadNotVisibleMsgIds: object } & Outcome<RunResult>) {
      const sql = 'UPDATE digest SET unreadNotVisibleMsgIds = @ids WHERE id = @room'
      const ids = JSON.stringify(unreadNotVisibleMsgIds ?? {})
      const failed = logged({ message: '更新摘要未读不可见消息失败', extra: { room } }, error)
      return report(() => dbClient.execUpdate(sql, { room, ids }), { success, error: failed })
    },

    /** The conversations with assistants. */
    getSecretaryDigestList: async () =>
      (await report(
        () => dbClient.all<StoredConversation>(`SELECT * FROM digest WHERE id GLOB '${ASSISTANTS}'`),
        {},
        { message: 'Sekretta本地摘要查询失败' },
      )) ?? [],
  }
}

/** The summary of a message that is not stored has none. */
const hasId = (conversation?: ConversationRecord) => Boolean(conversation?.id)

const toDigestRow = (conversation: ConversationRecord) => ({
  ...rowOf('digest', conversation),
  lastMessage: contentText(conversation.lastMsg),
  dateline: fieldsOf(conversation.lastMessage).dateline ?? conversation.dateline ?? 0,
  unreadNotVisibleMsgIds: JSON.stringify(conversation.unreadNotVisibleMsgIds ?? {}),
})

const withMessageText = <Record extends { lastMessage?: unknown }>(conversation: Record) =>
  conversation?.lastMessage
    ? { ...conversation, lastMessage: contentText(conversation.lastMessage) }
    : conversation
