import type { RunResult } from '#constant/channels/database'
import type { TableName } from '#constant/dbSchema'
import { logger } from '#common/logger'
import type { DbClient } from './dbClient'
import { type Outcome, report } from './outcome'
import { assignments } from './statements'
import { columnValues, isGiven } from './values'

/**
 * Sets the record's columns on its own row, and calls the callbacks among its fields. Without its key, or with the key
 * alone, nothing happens.
 */
export async function updateRow(
  { execUpdate }: Pick<DbClient, 'execUpdate'>,
  tableName: TableName,
  record: object & Outcome<RunResult>,
  { key = 'id', failure }: { key?: string; failure: string },
) {
  const values = columnValues(record ?? {})
  const columns = Object.keys(values).filter(column => column !== key)
  if (!isGiven(values[key]) || !columns.length) return
  let sql: string | undefined
  const update = async () => {
    sql = `UPDATE ${tableName} SET ${assignments(tableName, columns)} WHERE ${key} = @${key}`
    return execUpdate(sql, values)
  }
  const failed = (err: unknown) => {
    logger.error({ message: failure, extra: { [key]: values[key], sql, err } })
    record.error?.(err)
  }
  return report(update, { success: record.success, error: failed })
}
