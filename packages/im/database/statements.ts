import type { BindValue } from '#constant/channels/database'
import { type TableName, tableOf } from '#constant/dbSchema'

/**
 * "a = @a,b = @b" for the SET part of an update. Names reach SQL as text, and they often are the keys of a record from
 * outside: only the table's own columns pass.
 */
export function assignments(tableName: TableName, columns: readonly string[]) {
  const { indexs } = tableOf(tableName)
  const unknown = columns.find(column => !Object.hasOwn(indexs, column))
  if (unknown !== undefined) throw new Error(`table ${tableName} has no column named ${unknown}`)
  return columns.map(column => `${column} = @${column}`).join(',')
}

/** The record's keys that are columns of the table, in the record's order. */
export function knownColumns(tableName: TableName, record: object) {
  const { indexs } = tableOf(tableName)
  return Object.keys(record).filter(key => Object.hasOwn(indexs, key))
}

export function insertStatement(
  tableName: TableName,
  columns: readonly string[],
  upsert?: { conflictColumn: string; updateColumns: readonly string[] },
) {
  const into = `INTO ${tableName} (${columns.join(',')}) VALUES (@${columns.join(',@')})`
  if (!upsert) return `INSERT OR REPLACE ${into}`
  const { conflictColumn, updateColumns } = upsert
  const missing = [conflictColumn, ...updateColumns].find(column => !columns.includes(column))
  if (missing !== undefined) throw new Error(`${missing} is not among the inserted columns of ${tableName}`)
  return `INSERT ${into} ON CONFLICT (${conflictColumn}) DO UPDATE SET ${assignments(tableName, updateColumns)}`
}

/** A list for an IN condition, each element bound by itself: `id IN (${ids.sql})` with `ids.values` in the record. */
export function bindList(name: string, list: readonly BindValue[]) {
  const entries = list.map((value, index) => [`${name}${index}`, value] as const)
  return { sql: entries.map(([key]) => `@${key}`).join(','), values: Object.fromEntries(entries) }
}

/** A keyword for `LIKE … ESCAPE '\'` in which no character is a wildcard. */
export const escapeLike = (value: unknown) => String(value ?? '').replace(/[\\%_]/g, '\\$&')
