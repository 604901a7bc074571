export interface LogRecord {
  message: string
  extra?: unknown
  traceId?: string
}

export type LogLevel = 'debug' | 'info' | 'warn' | 'error'
export type Logger = Record<LogLevel, (record: LogRecord) => void>

/** The shell installs its writers as page globals; without a shell nothing is written. */
function pageLogger(name: 'logger' | 'socketLogger'): Logger {
  const write = (level: LogLevel) => (record: LogRecord) =>
    (globalThis as Partial<Record<typeof name, Logger>>)[name]?.[level]?.(record)
  return { debug: write('debug'), info: write('info'), warn: write('warn'), error: write('error') }
}

export const logger = pageLogger('logger')
export const socketLogger = pageLogger('socketLogger')
