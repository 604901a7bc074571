import { FolderStatus, TransferFileType } from '#common/transfer'
import type { DatabaseTools } from '../host'
import { knownColumns } from '../statements'
import { columnValues, listOf } from '../values'
import type { StoredTransfer, TransferTable, WithFileId } from './records'
import { finishedOrder, isFinished, isNoPartFolder, isTop, isUnfinished, treesOf } from './transferTerms'

const inTrees = 'fileId IN (SELECT fileId FROM tree)'

/** How far a transfer is. */
type Progress = WithFileId & Partial<Omit<StoredTransfer, 'fileId'>>

/** Writes transfers. Failures go to the caller; of a list all is written, or nothing. */
export function transferChanges({ dbClient, manager, clock }: DatabaseTools) {
  const update = async (tableName: TransferTable, data: readonly WithFileId[]) =>
    manager.update({ tableName, primaryId: 'fileId', data })

  return {
    /** Replaces whole rows. */
    async insertFileTransfer(given: object | readonly object[], tableName: TransferTable = 'fileTransfer') {
      if (given) return manager.insert({ tableName, data: withSameColumns(tableName, listOf(given)) })
    },

    async batchDeleteFileTransfer(
      rows: readonly WithFileId[],
      { tableName = 'fileTransfer' }: { tableName?: TransferTable } = {},
    ) {
      if (!rows?.length) return
      const data = rows.map(({ fileId }) => ({ fileId }))
      return dbClient.deleteBatch(`DELETE FROM ${tableName} WHERE fileId = @fileId`, data)
    },

    /** Deletes these finished transfers with all below them that is finished, too. */
    async deleteTransferTrees(fileIds: readonly string[]) {
      if (!fileIds?.length) return
      const sql = `${treesOf('SELECT @fileId')} DELETE FROM fileTransfer
        WHERE ${inTrees} AND ${isFinished} AND ${isNoPartFolder}`
      return dbClient.deleteBatch(
        sql,
        fileIds.map(fileId => ({ fileId })),
      )
    },

    clearFinishedTransfers: async () =>
      dbClient.execDelete(`DELETE FROM fileTransfer WHERE ${isFinished} AND ${isNoPartFolder}`),

    /** Deletes the unfinished uploads (1) or downloads (2). */
    clearActiveTransfers: async (transferType: number) =>
      dbClient.execDelete(
        `DELETE FROM fileTransfer WHERE transferType = @transferType AND ${isUnfinished}
           AND ${isNoPartFolder} AND folderStatus IS NOT ${FolderStatus.COMPLETE}`,
        { transferType },
      ),

    /** Keeps the latest finished transfers of the top, and deletes the others with all below them. */
    async trimFinishedTransfers(keep = 10_000) {
      const finished = `SELECT fileId FROM fileTransfer WHERE ${isTop} AND ${isFinished} AND ${isNoPartFolder}`
      const roots = `${finished} ${finishedOrder} LIMIT -1 OFFSET @keep`
      return dbClient.execDelete(`${treesOf(roots)} DELETE FROM fileTransfer WHERE ${inTrees}`, { keep })
    },

    /** Sets the same columns of many rows to the same values. */
    async batchUpdateTransfer(
      change: Readonly<Record<string, unknown>>,
      rows: readonly WithFileId[],
      tableName: TransferTable = 'fileTransfer',
    ) {
      const given = Object.entries(change ?? {}).filter(([, value]) => value !== undefined)
      const values = columnValues(Object.fromEntries(given))
      return update(
        tableName,
        (rows ?? []).map(({ fileId }) => ({ ...values, fileId })),
      )
    },

    /** Writes how far these transfers are. */
    transactionUpdateTransfer: (tasks: readonly Progress[]) =>
      update(
        'fileTransfer',
        tasks.map(task => ({
          fileId: task.fileId,
          transferred: task.transferred || 0,
          size: task.size,
          state: task.state,
          percent: task.percent,
          transferMessage: task.transferMessage || '',
          folderStatus: task.fileType === TransferFileType.FILE ? '' : task.folderStatus || '',
          finishTime: task.finishTime || clock.now(),
          fid: task.fid || '',
        })),
      ),

    async clearFileTransfer() {
      await manager.clearTable({ tableName: 'fileTransfer' })
    },
  }
}

/** A list is stored with the columns of its first record, but a folder lacks some that its files have. */
function withSameColumns(tableName: TransferTable, records: readonly object[]) {
  const columns = [...new Set(records.flatMap(record => knownColumns(tableName, record)))]
  return records.map(record =>
    Object.fromEntries(columns.map(column => [column, (record as Record<string, unknown>)[column]])),
  )
}
