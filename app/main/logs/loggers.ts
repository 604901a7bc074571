import { join } from 'node:path'
import { type LogLevelName, logLevels, toLogRecord } from '#constant/logRecord'
import type { LogRecord } from '#constant/records'
import { LogFile } from '#main/logs/logFile'
import type { Logger, Loggers } from '#main/types'

const fileNames: Record<keyof Loggers, string> = {
  logger: 'main.log',
  webLogger: 'web.log',
  socketLogger: 'web-socket.log',
  unhandleLogger: 'unhandle.log',
  dbLogger: 'database.log',
}

/**
 * Also in an address that another one holds, where its signs are written as "%3F", "%26" and "%3D". A name ends where the
 * next one can begin, so that no part of a long text is read again and again.
 */
const signOfName = String.raw`(?!%3D|%3F|%26|%23)[^=&?#\s"]`
const tokenInAddress = new RegExp(
  String.raw`((?:[?&#]|%3F|%26|%23)(?:(?!token)${signOfName})*token(?:${signOfName})*(?:=|%3D))(?:(?!%26|%23)[^&#\s"\\])+`,
  'gi',
)

const digits = (value: number, length = 2) => String(value).padStart(length, '0')

function localTime(date: Date) {
  const day = [date.getFullYear(), digits(date.getMonth() + 1), digits(date.getDate())].join('-')
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(part => digits(part)).join(':')
  return `${day}T${time}.${digits(date.getMilliseconds(), 3)}`
}

export const logLine = (date: Date, level: LogLevelName, record: LogRecord): string =>
  `[${localTime(date)}] [${level.toUpperCase()}] ${JSON.stringify(record).replace(tokenInAddress, '$1***')}`

/** A logger that never throws at its caller: what it cannot write goes to the console. */
export function createLogger(
  file: Pick<LogFile, 'write'>,
  lowestLevel: () => number,
  now = () => new Date(),
): Logger {
  const at =
    (level: LogLevelName) =>
    (first: string | LogRecord, ...values: unknown[]) => {
      if (logLevels[level] < lowestLevel()) return
      const record = toLogRecord(first, values)
      try {
        file.write(logLine(now(), level, record))
      } catch (error) {
        process.stderr.write(`${String(error)}: ${record.message.split('\n')[0]}\n`)
      }
    }
  return { debug: at('debug'), info: at('info'), warn: at('warn'), error: at('error'), fatal: at('fatal') }
}

export function createLoggers(folder: string, lowestLevel: () => number): Loggers {
  const open = (name: keyof Loggers) => createLogger(new LogFile(join(folder, fileNames[name])), lowestLevel)
  return {
    logger: open('logger'),
    webLogger: open('webLogger'),
    socketLogger: open('socketLogger'),
    unhandleLogger: open('unhandleLogger'),
    dbLogger: open('dbLogger'),
  }
}
