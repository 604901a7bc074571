import { logger } from '#common/logger'
import { MESSAGE_CONTENT_TYPE } from '#im/client/constants'
import type { DatabaseTools } from '../host'
import { type Outcome, report } from '../outcome'
import { contentText, listOf, numberOf, toJson } from '../values'
import { changeToMsg } from './changeToMsg'
import type { Cleanup } from './cleanup'
import type { LargeTexts } from './largeTexts'
import type { MessageCount } from './messageCount'
import { isOverMessageCap } from './messageQueries'
import type { CompletionMap, FileDigest, MessageRecord, ReplySummary, StoredMessage } from './records'

type Given<Item> = Item | readonly Item[]

/** A message that comes again has no long text with it: what was downloaded from the same address stays. */
const keptLargeText = `coalesce(nullif(@largeTextContent, ''), (SELECT largeTextContent FROM newMessage
  WHERE @largeTextUrl <> '' AND id = @id AND largeTextUrl = @largeTextUrl), '')`

/** By then it is found by the whole of its words. */
const keptMatchText = `coalesce((SELECT matchText FROM newMessage
  WHERE @largeTextUrl <> '' AND id = @id AND largeTextUrl = @largeTextUrl AND largeTextContent <> ''), @matchText)`

/** What the user has read stays read when it changes. */
const keptRead = 'max(@read, coalesce((SELECT read FROM newMessage WHERE id = @id), 0))'

const kept = { largeTextContent: keptLargeText, matchText: keptMatchText, read: keptRead }

/** Whoever sends a message gives it its id. That of another member's message does not take its place. */
const isAnothers = `EXISTS (SELECT 1 FROM newMessage WHERE id = @id
  AND (oppositeId NOT IN ('', @oppositeId) OR sender NOT IN ('', @sender)))`

export function storing(
  tools: DatabaseTools,
  { countStored }: MessageCount,
  { scheduleMessageCleanup }: Cleanup,
  { completeMessageContents }: LargeTexts,
) {
  const { dbClient, manager, getUserID } = tools
  const toRow = (message: MessageRecord) => changeToMsg(message, String(getUserID()))
  const replace = (data: Given<StoredMessage>) =>
    manager.insert({
      tableName: 'newMessage',
      data,
      values: kept,
      unless: isAnothers,
    })

  /** A pass counts the whole table, which keeps every reader waiting: none is asked for while there is room. */
  async function count(added: number) {
    try {
      if (!isOverMessageCap(await countStored(added))) return
    } catch (err) {
      logger.warn({ message: '消息计数保存失败', extra: { err } })
    }
    scheduleMessageCleanup()
  }

  async function store(rows: StoredMessage[]) {
    const [result] = await Promise.all([replace(rows), count(rows.length)])
    return result
  }
  const storeOne = dbClient.gathered(store)

  return {
    /** The row of a message, as it would be stored. */
    changeToMsg: toRow,

    /**
     * Stores messages as whole rows and resolves once they are stored. The texts that `completions` tells of, by the
     * messages' ids, are fetched afterwards.
     */
    async insertMessage(messages: Given<MessageRecord>, completions: CompletionMap = {}) {
      if (!messages) return
      const result = await (isList(messages) ? store(messages.map(toRow)) : storeOne(toRow(messages)))
      void completeMessageContents(completions)
      return result
    },

    /** New messages are stored whole; of stored ones only the kind changes, and in a list the searchable text. */
    async insertOrUpdateMsg(messages: Given<MessageRecord>, completions: CompletionMap = {}) {
      if (!messages) return
      const result = await manager.insert({
        tableName: 'newMessage',
        data: isList(messages) ? messages.map(toRow) : toRow(messages),
        values: kept,
        updateColumn: isList(messages) ? ['contentType', 'matchText'] : ['contentType'],
        unless: isAnothers,
      })
      void completeMessageContents(completions)
      scheduleMessageCleanup()
      return result
    },

    /** Stores a row that `changeToMsg` made. */
    insertMsgByUregent: async (row: StoredMessage) => replace(row),

    /** Sets the given columns of one message. */
    updateMessageInfo: ({ success, error, ...columns }: MessageRecord & Outcome) =>
      report(
        () => {
          if ('content' in columns) columns.content = contentText(columns.content)
          return manager.update({ tableName: 'newMessage', primaryId: 'id', data: [columns] })
        },
        { success, error },
      ),

    /** The notice takes the place of a message that was taken back. Only its writer may want its words again. */
    storeRevocation: ({ id, revoker }: { id: string; revoker: string }) =>
      report(() => {
        const ownAlone = (column: string) => `${column} = iif(sender = @user, ${column}, '')`
        const sql = `UPDATE newMessage SET contentType = @contentType, revoker = @revoker, atMe = 0, matchText = '',
          ${ownAlone('content')}, ${ownAlone('largeTextContent')}, ${ownAlone('largeTextUrl')} WHERE id = @id`
        const contentType = MESSAGE_CONTENT_TYPE.REVOCATION
        return dbClient.execUpdate(sql, { id, revoker, contentType, user: String(getUserID()) })
      }),

    /** Marks the conversation read up to a version. */
    async updateMessgeState({
      oppositeId,
      sessionVersion,
      ...outcome
    }: { oppositeId: string; sessionVersion: number } & Outcome) {
      if (!oppositeId || !sessionVersion) return outcome.error?.('参数不正确')
      const sql = `UPDATE newMessage SET read = 1
        WHERE oppositeId = @oppositeId AND sessionVersion <= @sessionVersion AND read IS NOT 1`
      return report(() => dbClient.execUpdate(sql, { oppositeId, sessionVersion }), outcome)
    },

    /** Marks messages as deleted by the user; they stay stored. */
    insertDeleteMsg: (ids: Given<string>) =>
      report(() => {
        const data = listOf(ids)
          .filter(Boolean)
          .map(id => ({ id, deleteMsg: '1' }))
        return manager.insert({ tableName: 'messageDelete', data })
      }),

    /** Drops all messages of the conversation. */
    deleteMsgWithId: ({ id }: { id: string }) =>
      report(() => dbClient.execDelete('DELETE FROM newMessage WHERE oppositeId = @id', { id })),

    async deleteMessageByRangeVersion({
      oppositeId,
      startVersion,
      endVersion,
    }: {
      oppositeId: string
      startVersion?: number
      endVersion: number
    }) {
      if (!oppositeId || !endVersion) return
      const range = { oppositeId, startVersion: startVersion || 1, endVersion }
      const sql =
        'DELETE FROM newMessage WHERE oppositeId = @oppositeId AND sessionVersion BETWEEN @startVersion AND @endVersion'
      return report(() => dbClient.execDelete(sql, range), {
        error: err => logger.error({ message: '删除消息失败', extra: { ...range, err } }),
      })
    },

    /** A summary that is older than the stored one, or as old, changes nothing; nor does what it leaves unsaid of the user. */
    updateMessgeReply: ({ data, ...outcome }: { data: readonly ReplySummary[] } & Outcome) =>
      report(async () => {
        if (!data?.length) return
        const rows = data.map(({ id, ts, selfReply, replyMem, total }) => ({
          id,
          ts,
          selfReply: selfReply === undefined ? null : Number(selfReply),
          replyMem: toJson(replyMem ?? []),
          total: numberOf(total),
        }))
        return dbClient.updateBatch(
          `INSERT INTO messageReply (id, ts, selfReply, replyMem, total)
           VALUES (@id, @ts, coalesce(@selfReply, 0), @replyMem, @total) ON CONFLICT (id) DO UPDATE SET
             replyMem = excluded.replyMem, selfReply = coalesce(@selfReply, messageReply.selfReply),
             ts = excluded.ts, total = excluded.total
           WHERE messageReply.ts < excluded.ts`,
          rows,
        )
      }, outcome),

    insertFileDigest: async (records: Given<FileDigest>) =>
      manager.insert({ tableName: 'messageFileDigest', data: listOf(records).map(toFileDigestRow) }),
  }
}

const isList = <Item>(value: Given<Item>): value is readonly Item[] => Array.isArray(value)

const toFileDigestRow = ({ fid, messageId, fileDigest }: FileDigest) => ({ fid, messageId, fileDigest })
