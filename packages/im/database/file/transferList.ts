import { FolderStatus, TransferState } from '#common/transfer'
import type { DatabaseTools } from '../host'
import { allOf, contains, isOneOf } from '../statements'
import type { StoredTransfer } from './records'
import { finishedOrder, isActive, isFinished, isTop } from './transferTerms'

const { DOWNLOADING, UPLOADING, WAITING, EXCEPTION, COMPLETE } = TransferState

/** Reads transfers. */
export function transferList({ dbClient }: DatabaseTools) {
  /** The transfer of a file of the service that ended last. */
  async function lastOf(fid: string, condition: string) {
    if (!fid) return
    const sql = `SELECT * FROM fileTransfer WHERE fid = @fid AND ${condition} ${finishedOrder} LIMIT 1`
    return dbClient.get<StoredTransfer>(sql, { fid })
  }

  return {
    /** What is still to be done, with the finished folders right above it. Fails when it cannot be told. */
    getActiveTransfers: () =>
      dbClient.allOrFail<StoredTransfer>(
        `SELECT * FROM fileTransfer WHERE ${isActive} OR (folderStatus = ${FolderStatus.COMPLETE}
           AND fileId IN (SELECT pid FROM fileTransfer WHERE ${isActive} AND pid <> ''))`,
      ),

    /**
     * Finished files and folders of the top, the latest first; a page begins after the last row of the one before. Fails
     * when they cannot be told.
     */
    getFinishedTransfers({
      beforeFinishTime,
      beforeId = 0,
      limit = 500,
    }: { beforeFinishTime?: number; beforeId?: number; limit?: number } = {}) {
      const { sql, values } = allOf([
        isTop,
        isFinished,
        beforeFinishTime !== undefined && {
          sql: '(ifnull(finishTime, 0), id) < (@beforeFinishTime, @beforeId)',
          values: { beforeFinishTime, beforeId },
        },
      ])
      return dbClient.allOrFail<StoredTransfer>(
        `SELECT * FROM fileTransfer WHERE ${sql} ${finishedOrder} LIMIT @limit`,
        { ...values, limit },
      )
    },

    async getFinishedRootCount() {
      const sql = `SELECT count(*) AS count FROM fileTransfer WHERE ${isTop} AND ${isFinished}`
      return (await dbClient.get<{ count: number }>(sql))?.count ?? 0
    },

    /** What lies in a folder. */
    getTransfersByPid: async (pid: string) =>
      pid ? dbClient.all<StoredTransfer>('SELECT * FROM fileTransfer WHERE pid = @pid', { pid }) : [],

    /** Where a downloaded file lies. */
    getPathByFid: async (fid: string) => (await lastOf(fid, `state = '${COMPLETE}'`))?.path ?? undefined,
    getFinishedTransferByFid: (fid: string) => lastOf(fid, isFinished),

    /** What the client's end has cut off. */
    getInterruptedTransfers() {
      const { sql, values } = isOneOf('state', 'state', [DOWNLOADING, UPLOADING, WAITING, EXCEPTION])
      return dbClient.all<StoredTransfer>(`SELECT * FROM fileTransfer WHERE ${sql}`, values)
    },

    /** Fails when it cannot be told: without any, the whole list is emptied. */
    hasRootTransfers: async () =>
      (await dbClient.allOrFail(`SELECT id FROM fileTransfer WHERE ${isTop} LIMIT 1`)).length > 0,

    /** Files and folders of the top by a part of their names. */
    selectFileByKeyword(keyword: string) {
      const { sql, values } = contains('name', 'keyword', keyword)
      return dbClient.all<StoredTransfer>(`SELECT * FROM fileTransfer WHERE ${isTop} AND ${sql}`, values)
    },
  }
}
