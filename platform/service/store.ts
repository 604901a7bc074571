import { chmodSync } from 'node:fs'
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

/** Files of earlier versions get what is new here. A new column of an old table may be NULL or has a default. */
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

const columnsOf = (database: Database) =>
  database
    .prepare<[], { table: string; name: string; definition: string }>(
      `SELECT kept.name AS "table", field.name, format('"%w" %s', field.name, field.type)
         || iif(field."notnull", ' NOT NULL', '') || ifnull(' DEFAULT ' || field.dflt_value, '') AS definition
       FROM sqlite_master AS kept, pragma_table_info(kept.name) AS field WHERE kept.type = 'table'`,
    )
    .all()

function addNewColumns(database: Database) {
  const found = columnsOf(database)
  const model = new BetterSqlite(':memory:').exec(tables)
  for (const { table, name, definition } of columnsOf(model)) {
    const known = found.filter(column => column.table === table)
    if (known.length && !known.some(column => column.name === name)) {
      database.exec(`ALTER TABLE "${table}" ADD COLUMN ${definition}`)
    }
  }
  model.close()
}

/** Opens the state of the service: a file, also one of an earlier or later version, or memory without one. */
export function openStore(file?: string): Database {
  const database = new BetterSqlite(file ?? ':memory:')
  if (file) chmodSync(file, 0o600)
  database.pragma('journal_mode = WAL')
  database.pragma('synchronous = NORMAL')
  database.transaction(() => {
    // First, since an index may need them.
    if (file) addNewColumns(database)
    database.exec(tables)
  })()
  return database
}
