import { TransferFileType, TransferState } from '#common/transfer'
import type { DatabaseTools } from '../host'
import { type Statement, allOf, isOneOf } from '../statements'
import { listOf } from '../values'
import type { StoredSyncFile, WithFileId } from './records'

type States = string | readonly string[]

const largestRead = 10_000

const isFile = `fileType = '${TransferFileType.FILE}'`
/** The synchronised folder itself has no parent. */
const isBelowRoot = "pid <> ''"
const runningFirst = `CASE state WHEN '${TransferState.UPLOADING}' THEN 0 WHEN '${TransferState.WAITING}' THEN 1 ELSE 2 END`

const inStates = (state: States) => isOneOf('state', 'state', listOf(state))
const ofRoot = (rootId: string): Statement => ({ sql: 'rootId = @rootId', values: { rootId } })

/** The files and folders of synchronised cloud folders. */
export function syncFiles({ dbClient, manager, getLogonUser }: DatabaseTools) {
  return {
    /** One page, counted from 1: of the errors, files and folders; else files alone, the running ones first. */
    getSyncFiles({
      size,
      page,
      state,
      rootId,
      tabName,
    }: {
      size: number
      page: number
      state: States
      rootId: string
      tabName?: string
    }) {
      const isErrorTab = tabName === 'error'
      const { sql, values } = allOf([inStates(state), ofRoot(rootId), isErrorTab ? isBelowRoot : isFile])
      const order = isErrorTab ? '' : `${runningFirst}, `
      return dbClient.all<StoredSyncFile>(
        `SELECT * FROM fileSync WHERE ${sql} ORDER BY ${order}finishTime DESC LIMIT @size OFFSET @offset`,
        { ...values, size, offset: (page - 1) * size },
      )
    },

    /** How many entries of a folder are in these states: all of them, or the files alone. */
    async getSyncErrorCount(
      rootId: string,
      { state, typeCondition = 'all' }: { state: States; typeCondition?: 'all' | 'files' },
    ) {
      const { sql, values } = allOf([
        inStates(state),
        ofRoot(rootId),
        isBelowRoot,
        typeCondition === 'files' && isFile,
      ])
      const counting = `SELECT count(*) AS count FROM fileSync WHERE ${sql}`
      const [row] = await dbClient.allOrFail<{ count: number }>(counting, values)
      return row!.count
    },

    /** Writes each row's own values of these columns. */
    async updateDataByColumn(
      columns: readonly string[],
      rows: readonly (WithFileId & Readonly<Record<string, unknown>>)[],
    ) {
      const data = (rows ?? []).map(row => ({
        ...Object.fromEntries(columns.map(column => [column, row[column]])),
        fileId: row.fileId,
      }))
      return manager.update({ tableName: 'fileSync', primaryId: 'fileId', data })
    },

    /** All that the user's tenant synchronises. */
    async getSyncFileList() {
      const tenantId = getLogonUser()?.tenant_id ?? null
      const list: StoredSyncFile[] = []
      for (;;) {
        const rows = await dbClient.allOrFail<StoredSyncFile>(
          'SELECT * FROM fileSync WHERE tenantId = @tenantId AND id > @lastId ORDER BY id LIMIT @size',
          { tenantId, lastId: list.at(-1)?.id ?? 0, size: largestRead },
        )
        for (const row of rows) list.push(row)
        if (rows.length < largestRead) return list
      }
    },
  }
}
