/** SQL from the pages to the signed-in member's database. Rows are the table's own, so that the caller names their type. */
export interface DatabaseInvokes {
  'db.insert'(sql: string, ...values: unknown[]): unknown
  'db.batchInsert'(sql: string, rows: readonly unknown[]): unknown
  'db.delete'(sql: string, ...values: unknown[]): unknown
  'db.update'(sql: string, ...values: unknown[]): unknown
  'db.batchUpdate'(sql: string, rows: readonly unknown[]): unknown
  'db.batchDelete'(sql: string, rows: readonly unknown[]): unknown
  'db.get'(sql: string, ...values: unknown[]): unknown
  'db.all'(sql: string, ...values: unknown[]): unknown
  'db.execSqlTimes'(): number
}
