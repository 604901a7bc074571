/** What a column can hold. */
export type BindValue = null | number | string | Uint8Array

/** A value for the next "?", a list of such values, or a record for the "@name" placeholders. */
export type StatementArgument = BindValue | readonly BindValue[] | object

export interface RunResult {
  changes: number
  lastInsertRowid: number
}

export interface BatchResult {
  /** How many of the records changed at least one row. */
  changes: number
  /** The row id after each of these records. */
  lastInsertRowid: number[]
}

/**
 * SQL from the pages to the signed-in member's database, served in the order of the calls. A batch runs its statement
 * once for each record; all are stored or none. Writes reject when they fail, reads then give nothing.
 */
export interface DatabaseInvokes {
  'db.insert'(sql: string, ...values: StatementArgument[]): RunResult
  /** With `columns` each record is the list of its values: the names would be half of what crosses. */
  'db.batchInsert'(sql: string, rows: readonly object[], columns?: readonly string[]): BatchResult
  'db.delete'(sql: string, ...values: StatementArgument[]): RunResult
  'db.update'(sql: string, ...values: StatementArgument[]): RunResult
  'db.batchUpdate'(sql: string, rows: readonly object[]): BatchResult
  'db.batchDelete'(sql: string, rows: readonly object[]): { changes: number }
  'db.get'(sql: string, ...values: StatementArgument[]): object | undefined
  'db.all'(sql: string, ...values: StatementArgument[]): object[] | undefined
  'db.execSqlTimes'(): number
}
