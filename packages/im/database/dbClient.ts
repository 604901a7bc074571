import type { BatchResult, RunResult, StatementArgument } from '#constant/channels/database'
import { type TableName, tableOf } from '#constant/dbSchema'
import { gathering } from './gathering'
import type { DatabaseHost } from './host'
import { slicesOf } from './slices'
import { insertStatement, knownColumns } from './statements'

export interface InsertOptions {
  tableName: TableName
  /** One record or a list; keys that are no columns of the table are left out. */
  data: object | readonly object[]
  /** Makes the insert an upsert: on a conflict only these columns are overwritten. */
  updateColumn?: readonly string[]
  /** The conflict column of the upsert, "id" when absent. */
  primaryId?: string
  /** SQL that takes the place of a column's plain value. */
  values?: Readonly<Record<string, string>>
  /** A condition in SQL under which a record is left out. */
  unless?: string
  /** Called with the record, or the first of a list, once everything is stored. */
  success?: (record: object) => void
  /** Takes a failure, which then goes no further. */
  error?: (failure: unknown) => void
}

export type InsertResult = RunResult | BatchResult | BatchResult[]

export type DbClient = ReturnType<typeof createDbClient>

export function createDbClient(host: Pick<DatabaseHost, 'invoke'>) {
  const { invoke, gathered } = gathering(host.invoke)

  /**
   * All slices of a long list leave in the turn of the call: what the page sends next finds the whole list, and two
   * replacements of one list cannot mix.
   */
  function send(options: InsertOptions, first: object) {
    const { tableName, data, updateColumn, primaryId = 'id', values, unless } = options
    const columns = knownColumns(tableName, first)
    const upsert = updateColumn && { conflictColumn: primaryId, updateColumns: updateColumn }
    const sql = insertStatement(tableName, columns, { upsert, values, unless })
    if (!isList(data)) return invoke('db.insert', sql, pick(data, columns))
    const slices = slicesOf(data.map(record => valuesOf(record, columns)))
    const answers = slices.map(slice => invoke('db.batchInsert', sql, slice, columns))
    return answers.length === 1 ? answers[0] : Promise.all(answers)
  }

  return {
    gathered,

    /** Replaces whole rows, or upserts. The columns are those of the first record. An empty list does nothing. */
    async insert(options: InsertOptions): Promise<InsertResult | undefined> {
      const { data, success, error } = options
      const first = isList(data) ? data[0] : data
      if (!first) return
      let result: InsertResult | undefined
      try {
        result = await send(options, first)
      } catch (failure) {
        if (!error) throw failure
        error(failure)
        return
      }
      success?.(first)
      return result
    },

    /** What the key-value store holds for the keyword. */
    async selectInfo({ keyword }: { keyword: string }) {
      const row = await invoke('db.get', 'SELECT * FROM cache WHERE keyword = ?', keyword)
      return (row as { value: string | null } | undefined)?.value
    },

    async clearTable({ tableName, error }: { tableName: TableName; error?: (failure: unknown) => void }) {
      try {
        await invoke('db.delete', `DELETE FROM ${tableOf(tableName).name}`)
      } catch (failure) {
        if (!error) throw failure
        error(failure)
      }
    },

    /** Both run the statement once for each record, in one transaction. */
    updateBatch: (sql: string, rows: readonly object[]) =>
      invoke('db.batchUpdate', sql, rows.map(filled) as object[]),
    deleteBatch: (sql: string, rows: readonly object[]) =>
      invoke('db.batchDelete', sql, rows.map(filled) as object[]),
    execUpdate: (sql: string, ...args: StatementArgument[]) => invoke('db.update', sql, ...args.map(filled)),
    execDelete: (sql: string, ...args: StatementArgument[]) => invoke('db.delete', sql, ...args.map(filled)),

    /** The rows; none when the statement fails. */
    all: async <Result extends object>(sql: string, ...args: StatementArgument[]) =>
      ((await invoke('db.all', sql, ...args)) ?? []) as Result[],

    /** The rows, for whoever must not take a failure for an empty table. */
    async allOrFail<Result extends object>(sql: string, ...args: StatementArgument[]) {
      const rows = await invoke('db.all', sql, ...args)
      if (!rows) throw new Error('the local database could not be read')
      return rows as Result[]
    },

    /** The first row, if there is one. */
    get: async <Result extends object>(sql: string, ...args: StatementArgument[]) =>
      ((await invoke('db.get', sql, ...args)) ?? undefined) as Result | undefined,
  }
}

const isList = (data: object | readonly object[]): data is readonly object[] => Array.isArray(data)

/** A record whose absent fields are null: on the way to the shell they would vanish, and the statement would fail. */
const filled = (argument: StatementArgument): StatementArgument =>
  isRecord(argument)
    ? Object.fromEntries(Object.entries(argument).map(([key, value]) => [key, value ?? null]))
    : argument

const isRecord = (argument: StatementArgument): argument is object =>
  typeof argument === 'object' && argument !== null && !isList(argument) && !ArrayBuffer.isView(argument)

/** The record's values for these columns. That of a column which it lacks is missing, so that the statement fails. */
const valuesOf = (record: object, columns: readonly string[]) =>
  columns.map(column =>
    column in record ? ((record as Record<string, unknown>)[column] ?? null) : undefined,
  )

/** The same as a record, for columns that it has. */
const pick = (record: object, columns: readonly string[]) =>
  Object.fromEntries(valuesOf(record, columns).map((value, place) => [columns[place], value]))
