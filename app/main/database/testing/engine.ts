import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DataBase } from '../DataBase'
import { type Method, operations } from '../operations'

export const fileName = 'KWIMDB_1001_zeq.db'

/** A folder for one member's file, with a log that the test can read. Each `engine()` is a worker's life. */
export function databaseFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'korvane-engine-'))
  const lines: string[] = []
  const write =
    (level: string) =>
    (...parts: unknown[]) =>
      void lines.push(
        `${level} ${parts.map(part => (typeof part === 'string' ? part : JSON.stringify(part))).join(' ')}`,
      )
  const log = { debug: write('debug'), info: write('info'), error: write('error') }
  const engines: DataBase[] = []

  return {
    file: join(folder, fileName),
    lines,
    engine() {
      const database = new DataBase({ folder, name: fileName, log })
      engines.push(database)
      const call = (method: Method, sql: string, ...args: unknown[]) =>
        operations[method](database, sql, args) as never
      return Object.assign(call, { database })
    },
    names: () => readdirSync(folder).sort(),
    remove() {
      for (const database of engines) database.disconnect()
      rmSync(folder, { recursive: true })
    },
  }
}
