import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { DatabaseInvokes } from '#constant/channels/database'
import { systemClock } from '#common/clock'
import { channelMethods } from '#main/database/channels'
import { DataBase } from '#main/database/DataBase'
import { operations } from '#main/database/operations'
import type { Invoke } from '#preload/signatures'
import { read, write } from '#runtime/messages/plainData'
import { createDBManager } from '../DBManager'
import { createDbClient } from '../dbClient'
import type { DatabaseHost } from '../host'

const copy = (value: unknown) => read(write(value))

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
  let closed = false

  const invoke = (channel: keyof DatabaseInvokes, ...sent: unknown[]) => {
    const [sql, ...args] = sent.map(copy).filter(value => value !== undefined) as [string, ...unknown[]]
    calls.push({ channel, sql, args })
    return Promise.resolve().then(() => {
      // What nobody waited for would open the file again.
      if (closed) return new Promise(() => {})
      if (channel === 'db.execSqlTimes') return calls.length
      const method = channelMethods[channel]
      return copy(operations[method](engine, sql, args))
    })
  }

  const host: DatabaseHost = {
    invoke: invoke as Invoke,
    clock: systemClock,
    getUserID: () => '1001',
    getLogonUser: () => ({ member_id: '1001', tenant_id: 't1', vlt_user_id: 'v1', qz_id: 'q1' }),
    getNode: memberId => `${memberId}.zeq.drumlet`,
    getFileUrl: path => path,
    http: { get: () => Promise.reject(new Error('no network')) },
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
      closed = true
      engine.disconnect()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
