import { readdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { keptTables } from '#constant/dbSchema'
import { databasePrefix } from './databaseFiles'
import { RECOVERY_CODES, codeOf } from './errorCodes'
import type { DatabaseLog } from './log'
import { putRowsBack, saveRows } from './savedRows'
import { schemaStatements } from './schemaStatements'

/** All or nothing: a clearing that is cut off leaves the file as it was. The next opening brings its tables up to date. */
function clear(file: string) {
  const database = new Sqlite(file)
  try {
    const tables = database.prepare<[], string>("SELECT name FROM sqlite_master WHERE type = 'table'").pluck()
    const cleared = tables.all().filter(name => !keptTables.some(kept => kept === name))
    database.transaction(() => cleared.forEach(name => database.exec(`DELETE FROM "${name}"`)))()
    database.exec('VACUUM')
  } finally {
    database.close()
  }
}

/** A new file takes the damaged one's place, with what is kept and can still be read. */
function replace(file: string, log: DatabaseLog) {
  const saved = saveRows(file, log)
  const fresh = `${file}.fresh`
  rmSync(fresh, { force: true })
  const database = new Sqlite(fresh)
  try {
    database.transaction(() => {
      for (const { statements } of schemaStatements) for (const sql of statements) database.exec(sql)
      putRowsBack(database, saved)
    })()
  } finally {
    database.close()
  }
  // a log of the old file would be played into the new one
  for (const suffix of ['-wal', '-shm']) rmSync(file + suffix, { force: true })
  renameSync(fresh, file)
}

const isDatabase = (name: string) => name.endsWith('.db')

/** Takes from every member's file what comes back by itself. Only while none is open. */
export function clearDatabases(folder: string, log: DatabaseLog) {
  const ownFiles = () => readdirSync(folder).filter(name => name.startsWith(databasePrefix))
  for (const name of ownFiles().filter(isDatabase)) {
    try {
      clear(join(folder, name))
    } catch (error) {
      if (!RECOVERY_CODES.includes(codeOf(error) ?? '')) throw error
      log.error('clearDatabases: damaged file', name, error)
      replace(join(folder, name), log)
    }
  }
  // What is left of damaged files, those that were put aside among them.
  for (const name of ownFiles()) if (!isDatabase(name)) rmSync(join(folder, name), { recursive: true })
}
