import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { DatabaseInvokes } from '#constant/channels/database'
import { systemClock } from '#common/clock'
import { DataBase } from '#main/database/DataBase'
import { type Method, operations } from '#main/database/operations'
import type { Invoke } from '#preload/signatures'
import { createDBManager } from '../DBManager'
import { createDbClient } from '../dbClient'
import type { DatabaseHost } from '../host'

const methods: Partial<Record<keyof DatabaseInvokes, Method>> = {
  'db.insert': 'insert',
  'db.update': 'update',
  'db.delete': 'delete_',
  'db.get': 'get',
  'db.all': 'all',
  'db.batchInsert': 'batchInsert',
  'db.batchUpdate': 'batchUpdate',
  'db.batchDelete': 'batchDelete',
}

export interface Call {
  channel: keyof DatabaseInvokes
  sql: string
  args: unknown[]
}

/**
 * The pages' way to the database, straight onto a real file in a new folder. Arguments and results cross as copies of
 * plain data, as between page and shell, and statements run in the order of the calls.
 *
 *     const { DBManager, rows, close } = openDatabase()
 *     await DBManager.manager.saveCache({ keyword: 'theme', value: 'dark' })
 *     expect(rows('SELECT value FROM cache')).toContainEqual({ value: 'dark' })
 */
export function openDatabase(given: Partial<DatabaseHost> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'korvane-db-'))
  /** What the engine reported as an error, each record a list of its parts. */
  const errors: unknown[][] = []
  const log = { debug: () => {}, info: () => {}, error: (...parts: unknown[]) => void errors.push(parts) }
  const engine = new DataBase({ folder, name: 'KWIMDB_1001_zeq.db', log })
  const calls: Call[] = []

  const invoke = (channel: keyof DatabaseInvokes, ...sent: unknown[]) => {
    const [sql, ...args] = JSON.parse(JSON.stringify(sent)) as [string, ...unknown[]]
    calls.push({ channel, sql, args })
    return Promise.resolve().then(() => {
      const method = methods[channel]
      if (!method) throw new Error(`no such channel: ${channel}`)
      const result: unknown = operations[method](engine, sql, args)
      return result === undefined ? undefined : JSON.parse(JSON.stringify(result))
    })
  }

  const host: DatabaseHost = {
    invoke: invoke as Invoke,
    clock: systemClock,
    getUserID: () => '1001',
    spelling: { getInitial: name => name, getIntegrated: name => name },
    ...given,
  }

  return {
    host,
    DBManager: createDBManager(host),
    dbClient: createDbClient(host),
    engine,
    errors,
    /** The statements that were sent, in order. */
    calls,
    /** Reads the file directly, past the code under test. */
    rows: (sql: string, ...args: unknown[]) => engine.connection.prepare(sql).all(...args),
    close() {
      engine.disconnect()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
