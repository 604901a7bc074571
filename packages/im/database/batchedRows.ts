import type { TableName } from '#constant/dbSchema'
import type { DatabaseTools } from './host'
import { Op, rowBatcher } from './rowBatcher'

/** Single rows of a table by their ids; those of one moment are read, or written, together. */
export function batchedRows<Stored extends object>(tableName: TableName, tools: DatabaseTools) {
  const { emit, getSeq, hurry } = rowBatcher(tableName, tools)
  return {
    read: (id: string | number) =>
      new Promise<Stored | undefined>((resolve, reject) =>
        emit({ seq: getSeq(), op: Op.Select, data: id, resolve: row => resolve(row as Stored), reject }),
      ),
    hurry,
    /** Replaces whole rows. A failure is logged. */
    write(rows: readonly object[]) {
      for (const data of rows) emit({ seq: getSeq(), op: Op.Insert, data })
    },
  }
}
