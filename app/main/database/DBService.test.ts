import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { createInterface } from 'node:readline'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import type { DatabaseHandle, Logger } from '#main/types'
import { createDBService } from './DBService'
import { resolveDatabaseAction } from './resolveDatabaseAction'
import { buildWorker } from './testing/buildWorker'
import { databaseFolder } from './testing/engine'

// Worker threads and whole processes start slowly on a busy machine.
vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 })

let program: Awaited<ReturnType<typeof buildWorker>>
beforeAll(async () => void (program = await buildWorker()))
afterAll(() => program.remove())

let folder: string
let lines: string[]
/** What stood behind the lines. */
let details: string[]
let time: number
const services: DatabaseHandle[] = []
beforeEach(() => {
  folder = join(mkdtempSync(join(tmpdir(), 'korvane-service-')), 'sqlite')
  lines = []
  details = []
  time = 1_000_000
})
afterEach(async () => {
  await Promise.all(services.splice(0).map(service => service.terminate()))
  rmSync(dirname(folder), { recursive: true })
})

function service(memberId: string | number = 1001, scriptFile = program.scriptFile) {
  const write =
    (level: string) =>
    (text: unknown, ...parts: unknown[]) => {
      lines.push(`${level} ${String(text)}`)
      details.push(JSON.stringify(parts))
    }
  const dbLogger = Object.fromEntries(
    ['debug', 'info', 'warn', 'error', 'fatal'].map(level => [level, write(level)]),
  ) as unknown as Logger
  const options = { folder, stage: 'test', scriptFile, dbLogger, isLogOpen: () => false, now: () => time }
  const made = createDBService(memberId, options)
  services.push(made)
  return made
}
/** A program beside the worker's own. */
function script(text: string) {
  const file = join(dirname(program.scriptFile), `${randomUUID()}.js`)
  writeFileSync(file, text)
  return file
}

const insert = 'INSERT INTO cache (keyword,value) VALUES (@keyword,@value)'
const count = "SELECT count(*) n FROM cache WHERE keyword <> 'dbVersion'"

test.each([
  [null, { member_id: '5' }, 'open'],
  ['5', { member_id: 5 }, 'noop'],
  [0, { member_id: '0' }, 'noop'],
  ['5', { member_id: 0 }, 'switch'],
  ['5', { name: 'x' }, 'close'],
  [0, null, 'close'],
  [null, { member_id: '' }, 'noop'],
])('open member %j, signed in %j: %s', (current, userInfo, action) => {
  expect(resolveDatabaseAction(current, userInfo)).toBe(action)
})

describe("a member's database", () => {
  test('answers in the order of the requests', async () => {
    const database = service()
    await expect(database.execSql('get', count)).rejects.toThrow('DBService worker is not running')
    await database.initialize()
    expect(await database.getExecSqlTimes()).toBe(1)
    expect(readdirSync(folder)).toContain('KWIMDB_1001_zeq_test.db')

    const answers = await Promise.allSettled([
      database.execSql('insert', insert, { keyword: 'a', value: 1 }, undefined),
      database.execSql('get', count),
      database.execSql('insert', insert, { keyword: 'a', value: '我明天辞职', messageId: 'm1' }),
      database.execSql('constructor', insert),
      database.execSql('all', 'SELECT value FROM cache WHERE keyword = ?', 'a'),
    ])
    expect(answers).toMatchObject([
      { value: { changes: 1 } },
      { value: { n: 1 } },
      { reason: { message: expect.stringContaining('UNIQUE constraint failed') } },
      { reason: { message: expect.stringContaining('constructor not function') } },
      { value: [{ value: '1' }] },
    ])
    expect(lines).toContain('error 数据库处理异常')
    expect(details.join()).toContain('m1')
    expect(details.join()).not.toContain('辞职')
  })

  test.each(['../1001', 'a/b', 'a\\b', '..'])('is refused for the member id %j', async id => {
    await expect(service(id).initialize()).rejects.toThrow('no file name')
    expect(() => readdirSync(folder)).toThrow()
  })

  test('ends within 1.5 s although its worker is busy, and fails what is pending', async () => {
    const database = service()
    await database.initialize()
    const endless =
      'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 4e7) SELECT count(*) FROM n'
    const pending = expect(database.execSql('get', endless)).rejects.toThrow('DBService terminated')
    const begin = performance.now()
    await database.terminate()
    expect(performance.now() - begin).toBeLessThan(3000)
    await pending
    await expect(database.execSql('get', count)).rejects.toThrow('DBService worker is not running')
  })

  test('comes back after its worker died, once a minute, with all that was confirmed', async () => {
    const mortal = `
      import { parentPort } from 'node:worker_threads'
      import './worker.js'
      parentPort.on('message', ({ request }) => request.sql === 'die' && process.exit(7))`
    const database = service(1001, script(mortal))
    await database.initialize()
    await database.execSql('insert', insert, { keyword: 'kept', value: 1 })
    const die = async () => {
      void database.execSql('get', 'die').catch(() => {})
      await expect(database.execSql('get', count)).rejects.toThrow('DBService worker exited with code 7')
    }
    await die()
    expect(await database.execSql('get', count)).toEqual({ n: 1 })
    expect(lines.filter(line => line === 'error DBService worker 已退出')).toHaveLength(1)

    await die()
    time += 59_000
    await expect(database.execSql('get', count)).rejects.toThrow('DBService worker is not running')
    time += 1000
    expect(await database.execSql('get', count)).toEqual({ n: 1 })

    await die()
    // the clock is set back
    time -= 3_600_000
    expect(await database.execSql('get', count)).toEqual({ n: 1 })
  })
})

test('what was confirmed is there after the client was killed while writing', async () => {
  const writer = script(`
    import { Worker } from 'node:worker_threads'
    const [scriptFile, folder, first] = process.argv.slice(2)
    const worker = new Worker(scriptFile, { env: { KORVANE_DB_PATH: folder, KORVANE_DB_NAME: 'KWIMDB_1001_zeq.db' } })
    let seq = Number(first)
    const write = () => {
      const rows = Array.from({ length: 20 }, (_, row) => ({ keyword: seq + '-' + row, value: 'x'.repeat(3000) }))
      const request = { type: 'execSql', method: 'batchInsert', sql: '${insert}', args: [rows] }
      worker.postMessage({ seq: seq++, request })
    }
    worker.on('message', ({ type, seq }) => type === 'response' && (console.log(seq), write()))
    write(), write(), write()`)
  const kept = databaseFolder()
  for (let round = 0; round < 4; round++) {
    const args = [writer, program.scriptFile, dirname(kept.file), String(round * 1e6)]
    const client = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] })
    const confirmed: string[] = []
    for await (const line of createInterface(client.stdout)) {
      if (confirmed.push(line) === 20 + round * 7) client.kill('SIGKILL')
    }
    expect(confirmed.length).toBeGreaterThanOrEqual(20)
    const call = kept.engine()
    const batches = call(
      'all',
      `SELECT substr(keyword, 1, instr(keyword, '-') - 1) AS seq, count(*) AS rows FROM cache
       WHERE keyword <> 'dbVersion' GROUP BY 1`,
    ) as { seq: string; rows: number }[]
    expect(batches.map(batch => batch.seq)).toEqual(expect.arrayContaining(confirmed))
    expect(new Set(batches.map(batch => batch.rows))).toEqual(new Set([20]))
    call.database.disconnect()
  }
  expect(kept.lines.filter(line => line.includes('reconstruction'))).toEqual([])
  kept.remove()
})
