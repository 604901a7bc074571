import type { BatchResult, RunResult } from '#constant/channels/database'
import { bindable, sanitizeBindParams } from './bindValues'
import type { DataBase } from './DataBase'

type Operation = (database: DataBase, sql: string, args: readonly unknown[]) => unknown

const write: Operation = (database, sql, args) => {
  const values = args.map(argument => sanitizeBindParams(argument, database.log))
  if (database.dbLog) database.log.debug('prepareAndRun:', sql, args)
  return database.strictly('prepareAndRun', sql, connection => connection.prepare(sql).run(...values))
}

function recordOf(values: readonly unknown[], columns: readonly string[]) {
  const record: Record<string, unknown> = {}
  columns.forEach((column, place) => {
    if (values[place] !== undefined) record[column] = values[place]
  })
  return record
}

/** Runs the statement once for each record of the list; all are stored or none. */
function writeBatch(context: string, database: DataBase, sql: string, [rows, columns]: readonly unknown[]) {
  return database.strictly(context, sql, connection => {
    const statement = connection.prepare(sql)
    const runAll = connection.transaction((records: readonly unknown[]) =>
      records.map(record => statement.run(sanitizeBindParams(record, database.log)) as RunResult),
    )
    const given = rows as readonly unknown[][]
    return runAll.deferred(Array.isArray(columns) ? given.map(values => recordOf(values, columns)) : given)
  })
}

const effective = (results: RunResult[]): BatchResult => {
  const changed = results.filter(result => result.changes > 0)
  return { changes: changed.length, lastInsertRowid: changed.map(result => result.lastInsertRowid) }
}

/** What the worker can be asked to run, by name. Writes fail with their error; reads that fail give nothing. */
export const operations = {
  insert: write,
  update: write,
  delete_: write,
  get: (database, sql, args) =>
    database.leniently('get', sql, connection => connection.prepare(sql).get(...args.map(bindable))),
  all: (database, sql, args) =>
    database.leniently('all', sql, connection => connection.prepare(sql).all(...args.map(bindable))),
  batchInsert: (...call) => effective(writeBatch('batchInsert', ...call)),
  batchUpdate: (...call) => effective(writeBatch('batchUpdate', ...call)),
  batchDelete: (...call) => ({
    changes: writeBatch('batchDelete', ...call).reduce((sum, { changes }) => sum + changes, 0),
  }),
} satisfies Record<string, Operation>

export type Method = keyof typeof operations

export const isOperation = (name: string): name is Method => Object.hasOwn(operations, name)
