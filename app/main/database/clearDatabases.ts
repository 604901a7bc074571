import { readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { keptTables } from '#constant/dbSchema'
import { RECOVERY_CODES, codeOf } from './errorCodes'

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

const isDatabase = (name: string) => name.endsWith('.db')

/** Takes from every member's file what comes back by itself. Only while none is open. */
export function clearDatabases(folder: string) {
  for (const name of readdirSync(folder).filter(isDatabase)) {
    try {
      clear(join(folder, name))
    } catch (error) {
      if (!RECOVERY_CODES.includes(codeOf(error) ?? '')) throw error
      rmSync(join(folder, name))
    }
  }
  // What is left of damaged files, those that were put aside among them.
  for (const name of readdirSync(folder)) {
    if (!isDatabase(name)) rmSync(join(folder, name), { recursive: true })
  }
}
