import type { Database } from 'better-sqlite3'
import { type Table, dbSchema } from '#constant/dbSchema'
import type { DataBase } from './DataBase'
import { createIndex } from './schemaStatements'

const versionKey = 'dbVersion'
const saveVersion = 'INSERT OR REPLACE INTO cache (keyword,value) VALUES (?,?)'

/** The version under which the file's tables were last brought up to date; none for a new file. */
export function readVersion(connection: Database) {
  try {
    const sql = 'SELECT value FROM cache WHERE keyword = ?'
    return connection.prepare<[string], { value: string | null }>(sql).get(versionKey)
  } catch {
    // A new file has no such table. Without a version the upgrade looks at everything, and meets damage again.
  }
}

/**
 * Creating tables leaves existing ones alone: this adds the columns that an earlier version lacked, then the indexes
 * that could not be created without them. The version is recorded only when everything is there.
 */
export function upgradeVersion(database: DataBase, stored: { value: string | null } | undefined) {
  if (Number(stored?.value) >= dbSchema.mainVersion) return
  const run = (sql: string, ...args: unknown[]) =>
    database.leniently('upgradeVersion', sql, connection => connection.prepare(sql).run(...args)) !==
    undefined

  const upgrade = (connection: Database) => {
    const complete = (dbSchema.tables as readonly Table[])
      .flatMap(table => [...missingColumns(connection, table), ...indexes(table)])
      .map(sql => run(sql))
      .every(Boolean)
    if (complete) run(saveVersion, versionKey, String(dbSchema.mainVersion))
  }
  database.leniently('upgradeVersion', '', connection => connection.transaction(upgrade)(connection))
}

function missingColumns(connection: Database, { name, indexs }: Table) {
  const columns = connection.pragma(`table_info(${name})`) as { name: string }[]
  const present = new Set(columns.map(column => column.name))
  return Object.entries(indexs)
    .filter(([column]) => !present.has(column))
    .map(([column, type]) => `ALTER TABLE ${name} ADD COLUMN ${column} ${type}`)
}

const indexes = ({ name, indexList = [] }: Table) =>
  indexList.flatMap(index => [
    ...(index.unique ? [removeDuplicates(name, index.columns)] : []),
    createIndex(name, index),
  ])

/** A unique index cannot be created over duplicates; the newest row is the one that a replacing insert would leave. */
function removeDuplicates(table: string, columns: readonly string[]) {
  const filled = columns.map(column => `${column} IS NOT NULL`).join(' AND ')
  const newest = `SELECT max(rowid) FROM ${table} GROUP BY ${columns.join(',')}`
  return `DELETE FROM ${table} WHERE ${filled} AND rowid NOT IN (${newest})`
}
