import type { TableName } from '#constant/dbSchema'
import type { DbClient } from './dbClient'
import { slicesOf } from './slices'
import { isOneOf } from './statements'

/** SQLite refuses a statement with more than 32,766 values. */
const mostIds = 30_000

/** The rows with these ids, in no given order. */
export async function selectByIds<Row extends object>(
  { all }: Pick<DbClient, 'all'>,
  table: TableName,
  ids: readonly (string | number)[],
  { key = 'id', columns = '*' } = {},
) {
  const parts = slicesOf(ids, mostIds).map(slice => {
    const where = isOneOf(key, 'id', slice)
    return all<Row>(`SELECT ${columns} FROM ${table} WHERE ${where.sql}`, where.values)
  })
  return (await Promise.all(parts)).flat()
}
