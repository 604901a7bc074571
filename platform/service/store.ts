import { chmodSync } from 'node:fs'
import BetterSqlite, { type Database } from 'better-sqlite3'
import { accountTables } from './account/tables'
import { replyTables } from './im/replies'
import { imTables } from './im/tables'
import { urgentTables } from './im/urgent'
import { personalTables } from './personal/records'

const tables = [accountTables, imTables, urgentTables, replyTables, personalTables]

/** Opens the state of the service: a file, or memory without one. */
export function openStore(file?: string): Database {
  const database = new BetterSqlite(file ?? ':memory:')
  if (file) chmodSync(file, 0o600)
  database.pragma('journal_mode = WAL')
  database.pragma('synchronous = NORMAL')
  database.exec('CREATE TABLE IF NOT EXISTS setting (name TEXT PRIMARY KEY, value TEXT NOT NULL)')
  for (const sql of tables) database.exec(sql)
  return database
}
