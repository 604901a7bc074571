/*
 * Brings into the logs what does not come from the shell's own calls: records that pages send over
 * the message router, and errors that reach the process uncaught.
 */
import { type LogLevelName, logLevels } from '#constant/logRecord'
import type { Loggers, MessageRouter, Statistics } from '#main/types'

const loggerOfModule = { App: 'webLogger', Conn: 'socketLogger', Unhandle: 'unhandleLogger' } as const

/** Writes what the pages log. */
export function writePageLogs(router: Pick<MessageRouter, 'on'>, loggers: Loggers) {
  const names = Object.keys(logLevels) as LogLevelName[]
  router.on('korvane.log', (_from, { module, level, record }) => {
    // Module and level come from a page, so they are looked up instead of relied on: a record with
    // an unknown module or level is dropped without a word.
    const logger = Object.hasOwn(loggerOfModule, module) && loggers[loggerOfModule[module]]
    const name = names.find(each => logLevels[each] === level)
    if (logger && name) logger[name](record)
  })
}

/** Errors that nobody caught are written and counted; the client goes on. */
export function catchUnhandled(
  { unhandleLogger }: Pick<Loggers, 'unhandleLogger'>,
  statistics: () => Statistics | undefined,
) {
  const catchAll = (event: string, counter: 'uncaughtErrors' | 'unhandledRejections') =>
    process.on(event, (reason: unknown) => {
      // Asked anew for each error, as there are no statistics until the shell has started. The
      // error is written in any case.
      const counts = statistics()
      if (counts) counts[counter]++
      unhandleLogger.error(event, reason)
    })
  catchAll('uncaughtException', 'uncaughtErrors')
  catchAll('unhandledRejection', 'unhandledRejections')
}
