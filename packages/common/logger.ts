/*
 * Hands log records on to the object of the same name on `globalThis`, one function per level.
 */
import type { PageLogger } from '#preload/bridge'

export interface LogRecord {
  message: string
  tag?: string
  extra?: unknown
  traceId?: string
}

export type LogLevel = keyof PageLogger
export type Logger = Record<LogLevel, (record: LogRecord) => void>

/** The shell writes a page's logs; without a shell nothing is written. */
function shellLogger(name: 'logger' | 'socketLogger'): Logger {
  // The lookup waits for the call, so importing this module before that object exists does no
  // harm.
  const write = (level: LogLevel) => (record: LogRecord) => globalThis[name]?.[level]?.(record)
  return { debug: write('debug'), info: write('info'), warn: write('warn'), error: write('error') }
}

export const logger = shellLogger('logger')
export const socketLogger = shellLogger('socketLogger')
