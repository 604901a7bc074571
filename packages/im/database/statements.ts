import type { BindValue } from '#constant/channels/database'
import { type TableName, tableOf } from '#constant/dbSchema'

/**
 * "a = @a,b = @b" for the SET part of an update. Names reach SQL as text, and they often are the keys of a record from
 * outside: only the table's own columns pass.
 */
export function assignments(tableName: TableName, columns: readonly string[]) {
  const unknown = columns.find(column => !isColumn(tableName, column))
  if (unknown !== undefined) throw new Error(`table ${tableName} has no column named ${unknown}`)
  return columns.map(column => `${column} = @${column}`).join(',')
}

export const isColumn = (tableName: TableName, name: string) => Object.hasOwn(tableOf(tableName).indexs, name)

/** The record's keys that are columns of the table, in the record's order. */
export const knownColumns = (tableName: TableName, record: object) =>
  Object.keys(record).filter(key => isColumn(tableName, key))

export function insertStatement(
  tableName: TableName,
  columns: readonly string[],
  {
    upsert,
    values = {},
    unless,
  }: {
    upsert?: { conflictColumn: string; updateColumns: readonly string[] }
    values?: Readonly<Record<string, string>>
    unless?: string
  } = {},
) {
  const row = columns.map(column => values[column] ?? `@${column}`).join(',')
  const given = unless ? `SELECT ${row} WHERE NOT ${unless}` : `VALUES (${row})`
  const into = `INTO ${tableName} (${columns.join(',')}) ${given}`
  if (!upsert) return `INSERT OR REPLACE ${into}`
  const { conflictColumn, updateColumns } = upsert
  const missing = [conflictColumn, ...updateColumns].find(column => !columns.includes(column))
  if (missing !== undefined) throw new Error(`${missing} is not among the inserted columns of ${tableName}`)
  const taken = updateColumns.map(column => `${column} = excluded.${column}`).join(',')
  return `INSERT ${into} ON CONFLICT (${conflictColumn}) DO UPDATE SET ${taken}`
}

/** A list for an IN condition, each element bound by itself: `id IN (${ids.sql})` with `ids.values` in the record. */
export function bindList(name: string, list: readonly BindValue[]) {
  const entries = list.map((value, index) => [`${name}${index}`, value] as const)
  return { sql: entries.map(([key]) => `@${key}`).join(','), values: Object.fromEntries(entries) }
}

/** A keyword for `LIKE … ESCAPE '\'` in which no character is a wildcard. */
export const escapeLike = (value: unknown) => String(value ?? '').replace(/[\\%_]/g, '\\$&')

/** SQL with the values of its named parameters. */
export interface Statement {
  sql: string
  values: Record<string, BindValue>
}

/** The column holds one of the values; of none, nothing matches. */
export function isOneOf(column: string, name: string, list: readonly BindValue[]): Statement {
  const { sql, values } = bindList(name, list)
  return { sql: `${column} IN (${sql})`, values }
}

/** The column holds the keyword, letter by letter but for the case of ASCII letters. */
export const contains = (column: string, name: string, keyword: unknown): Statement => ({
  sql: `${column} LIKE @${name} ESCAPE '\\'`,
  values: { [name]: `%${escapeLike(keyword)}%` },
})

/** All conditions together; what is not given is left out. */
export function allOf(conditions: readonly (Statement | string | false | undefined)[]): Statement {
  const given = conditions
    .filter(condition => condition !== false && condition !== undefined)
    .map(condition => (typeof condition === 'string' ? { sql: condition, values: {} } : condition))
  return {
    sql: given.map(({ sql }) => sql).join(' AND ') || 'TRUE',
    values: Object.assign({}, ...given.map(({ values }) => values)),
  }
}

export interface TimeRange {
  startTime?: number
  endTime?: number
}

/** The column's time lies within the given ones; `before` is where the page before ended, and then the end. */
export function columnInTimeRange(
  column: string,
  { startTime = 0, endTime = 0 }: TimeRange = {},
  before = 0,
): Statement | false {
  const end = before > startTime ? before : endTime
  if (startTime > 0 && end > 0)
    return { sql: `${column} BETWEEN @startTime AND @end`, values: { startTime, end } }
  if (startTime > 0) return { sql: `${column} > @startTime`, values: { startTime } }
  return !endTime && before > 0 && { sql: `${column} < @before`, values: { before } }
}
