import { DataBase } from './DataBase'
import type { DatabaseLogLevel } from './log'
import { idsAndSizes, loggable } from './logParts'
import type { DatabaseRequest, RequestMessage, WorkerMessage } from './messages'
import { isOperation, operations } from './operations'

interface Options {
  folder: string
  name: string
  /** Logs every request. */
  dbLog: boolean
  post: (message: WorkerMessage) => void
}

/** In ms. A statement that takes longer keeps all others waiting. */
const SLOW = 40

/** Serves the shell's requests on one member's file, each to its end before the next. */
export function createDataBaseService({ folder, name, dbLog, post }: Options) {
  const write =
    (level: DatabaseLogLevel) =>
    (...parts: unknown[]) =>
      post({ type: 'log', level, messages: parts.map(loggable), ts: Date.now() })
  const log = { debug: write('debug'), info: write('info'), error: write('error') }
  const database = new DataBase({ folder, name, dbLog, log })
  let execSqlTimes = 0

  function answer(request: DatabaseRequest): unknown {
    switch (request.type) {
      case 'execSqlTimes':
        return execSqlTimes
      case 'exit':
        database.disconnect()
        return true
      case 'execSql': {
        const { method, sql, args } = request
        execSqlTimes++
        if (!isOperation(method)) throw new Error(`DBServiceWorker onmessage: ${method} not function`)
        const present = args.filter(argument => argument !== undefined)
        const begin = performance.now()
        const result = operations[method](database, sql, present)
        const took = Math.round(performance.now() - begin)
        // without the values: they are the user's messages
        if (took > SLOW) log.info('数据库语句耗时过长', `${took}ms`, sql.slice(0, 500))
        return result
      }
    }
  }

  function serve({ seq, request }: RequestMessage) {
    if (dbLog) log.debug('DBServiceWorker onmessage: sequence=', seq, request)
    try {
      post({ type: 'response', seq, response: answer(request), ts: Date.now() })
    } catch (error) {
      const { sql, args } = request.type === 'execSql' ? request : {}
      log.error(
        '数据库处理异常',
        sql,
        args?.map(argument => idsAndSizes(argument)),
        error,
      )
      const text = error instanceof Error ? (error.stack ?? String(error)) : String(error)
      post({ type: 'response', seq, error: text, ts: Date.now() })
    }
  }

  log.info('DBServiceWorker: database initialized')
  return { serve, close: () => database.disconnect() }
}
