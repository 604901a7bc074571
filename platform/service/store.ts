import { createHash } from 'node:crypto'
import { chmodSync, renameSync, rmSync } from 'node:fs'
import BetterSqlite, { type Database } from 'better-sqlite3'
import { accountTables } from './account/tables'
import { companyTables } from './company/records'
import { friendshipTables } from './im/friendships'
import { liveCardTables } from './im/liveCards'
import { relayTables } from './im/relays'
import { replyTables } from './im/replies'
import { robotTables } from './im/groupRobots'
import { imTables } from './im/tables'
import { urgentTables } from './im/urgent'
import { libraryTables } from './library/tables'
import { personalTables } from './personal/records'
import { appointmentTables } from './work/appointments'
import { noticeTables } from './work/notices'
import { workItemTables } from './work/workItems'

const tables = [
  'CREATE TABLE IF NOT EXISTS setting (name TEXT PRIMARY KEY, value TEXT NOT NULL);',
  accountTables,
  imTables,
  urgentTables,
  replyTables,
  robotTables,
  relayTables,
  liveCardTables,
  friendshipTables,
  personalTables,
  companyTables,
  libraryTables,
  workItemTables,
  noticeTables,
  appointmentTables,
].join('\n')

/** A file knows which tables it was made with. */
const layout = createHash('sha1').update(tables).digest().readInt32BE()

function open(file?: string): Database {
  const database = new BetterSqlite(file ?? ':memory:')
  if (file) chmodSync(file, 0o600)
  database.pragma('journal_mode = WAL')
  database.pragma('synchronous = NORMAL')
  return database
}

/**
 * Opens the state of the service: a file, or memory without one. A file of another version is put aside, for it
 * holds a sample company only.
 */
export function openStore(file?: string): Database {
  let database = open(file)
  const found = database.pragma('user_version', { simple: true })
  const isNew = !database.prepare('SELECT 1 FROM sqlite_master LIMIT 1').get()
  if (file && !isNew && found !== layout) {
    database.close()
    renameSync(file, `${file}.old`)
    for (const suffix of ['-wal', '-shm']) rmSync(file + suffix, { force: true })
    console.log(`本地服务的数据格式已更新，旧数据保存在 ${file}.old`)
    database = open(file)
  }
  database.exec(tables)
  database.pragma(`user_version = ${layout}`)
  return database
}
