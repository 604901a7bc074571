/** What a statement can bind as it is. */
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

/** The ways in which a page reaches the signed-in member's database. Reads that fail give nothing. */
export interface DatabaseCalls {
  'db.insert': (sql: string, ...args: StatementArgument[]) => Promise<RunResult>
  'db.update': (sql: string, ...args: StatementArgument[]) => Promise<RunResult>
  'db.delete': (sql: string, ...args: StatementArgument[]) => Promise<RunResult>
  'db.batchInsert': (sql: string, rows: readonly object[]) => Promise<BatchResult>
  'db.batchUpdate': (sql: string, rows: readonly object[]) => Promise<BatchResult>
  'db.batchDelete': (sql: string, rows: readonly object[]) => Promise<{ changes: number }>
  'db.get': (sql: string, ...args: StatementArgument[]) => Promise<object | undefined>
  'db.all': (sql: string, ...args: StatementArgument[]) => Promise<object[] | undefined>
  'db.execSqlTimes': () => Promise<number>
}
