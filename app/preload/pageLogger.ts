import type { CoreMessages } from '#constant/channels/core'
import { type LogLevelName, logLevels, toLogRecord } from '#constant/logRecord'
import type { PageLogger } from '#preload/bridge'

type Entry = CoreMessages['korvane.log'][0]

/** The logs of a page go to the shell, which writes them. */
export function createPageLogger(
  module: Entry['module'],
  send: (channel: 'korvane.log', entry: Entry) => void,
  print?: (...values: unknown[]) => void,
): PageLogger {
  const at =
    (level: Exclude<LogLevelName, 'fatal'>) =>
    (first: unknown, ...values: unknown[]) => {
      const record = toLogRecord(first, values)
      print?.(`[${module}]`, level, record.message, record.extra ?? '')
      try {
        send('korvane.log', { module, level: logLevels[level], record })
      } catch {
        // The shell is gone, and with it the log.
      }
    }
  return { debug: at('debug'), info: at('info'), warn: at('warn'), error: at('error') }
}
