import { setTimeout as sleep } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import type { DatabaseHandle, Logger } from '#main/types'
import { databaseName } from './databaseFiles'
import { loggable } from './logParts'
import type { DatabaseRequest, RequestMessage, WorkerMessage } from './messages'
import type { MemberId } from './resolveDatabaseAction'

export interface DBServiceOptions {
  /** The folder of all members' files. */
  folder: string
  stage: string
  /** The worker's program. */
  scriptFile: string
  dbLogger: Logger
  /** Whether the database log is open, which holds every statement. */
  isLogOpen(): boolean
  now?(): number
}

interface Pending {
  resolve(result: unknown): void
  reject(error: Error): void
}

const exitPatience = 1500
const restartInterval = 60_000

/** The shell's handle on the worker that has a member's file open. */
export function createDBService(memberId: MemberId, options: DBServiceOptions): DatabaseHandle {
  const { folder, stage, scriptFile, dbLogger, isLogOpen, now = Date.now } = options
  const pending = new Map<number, Pending>()
  let worker: Worker | undefined
  /** Between `initialize` and `terminate`: a worker that ends by itself is started again. */
  let running = false
  let restartedAt = -Infinity
  let sequence = now()

  if (!memberId) dbLogger.error('DBService 需要 memberId')

  function start() {
    const dbName = databaseName(memberId, stage)
    const env = { KORVANE_DB_PATH: folder, KORVANE_DB_NAME: dbName, DataBase_Log: isLogOpen() ? '1' : '' }
    const started = new Worker(scriptFile, { name: 'db', env })
    worker = started
    dbLogger.info('DBService 已启动', { scriptFile, dbName, dbPath: folder })
    started.on('message', receive)
    started.on('error', err => {
      if (running) dbLogger.error('DBService worker 异常', { err })
    })
    started.on('exit', exitCode => {
      const details = { exitCode, dbName, pendingCount: pending.size }
      dbLogger[running ? 'error' : 'info']('DBService worker 已退出', details)
      if (worker !== started) return
      worker = undefined
      rejectPending(`DBService worker exited with code ${exitCode}`)
    })
  }

  function receive(message: WorkerMessage) {
    if (message.type === 'log') {
      const [text, ...parts] = message.messages
      dbLogger[message.level](String(text), ...parts)
      return
    }
    const { seq, error, response } = message
    if (isLogOpen()) {
      dbLogger.debug('DBService 收到响应', { seq, result: loggable(error ?? response ?? '') })
    }
    const request = pending.get(seq)
    if (!request) return dbLogger.error('DBService 响应超时', { seq })
    pending.delete(seq)
    if (error === undefined) request.resolve(response)
    else request.reject(new Error(error))
  }

  function rejectPending(reason: string) {
    const requests = [...pending.values()]
    pending.clear()
    for (const { reject } of requests) reject(new Error(reason))
  }

  /** A worker that ended by itself comes back with the next request, at most once a minute. */
  function restart() {
    if (!running || Math.abs(now() - restartedAt) < restartInterval) return
    restartedAt = now()
    dbLogger.error('DBService worker 重新启动')
    start()
  }

  async function send(request: DatabaseRequest) {
    if (!worker) restart()
    if (!worker) throw new Error('DBService worker is not running')
    const seq = sequence++
    worker.postMessage({ seq, request, ts: now() } satisfies RequestMessage)
    return new Promise<unknown>((resolve, reject) => pending.set(seq, { resolve, reject }))
  }

  const execSql = (method: string, sql: string, ...args: unknown[]) =>
    send({ type: 'execSql', method, sql, args })

  /** Lets the worker close its file. Takes 1.5 s at most; what is not served by then fails. */
  async function terminate(): Promise<true> {
    running = false
    const ending = worker
    if (!ending) return true
    const deadline = sleep(exitPatience, undefined, { ref: false })
    await Promise.race([send({ type: 'exit' }).catch(() => {}), deadline])
    worker = undefined
    rejectPending('DBService terminated')
    const stopped = ending
      .terminate()
      .catch((err: unknown) => dbLogger.error('DBService worker.terminate 失败', { err }))
    await Promise.race([stopped, deadline])
    return true
  }

  /** Opens the member's file, or creates it. */
  async function initialize() {
    await terminate()
    start()
    running = true
    try {
      await execSql('get', 'SELECT 1;')
    } catch (error) {
      await terminate()
      throw error
    }
  }

  return {
    execSql,
    getExecSqlTimes: async () => Number(await send({ type: 'execSqlTimes' })),
    initialize,
    terminate,
  }
}
