/** Casts the screen from a process of its own: the plug-in, whatever it does, ends with it. */
import { errorText } from '#constant/errorText'
import type { Logger } from '#main/types'
import { loadPlugin } from '#main/plugins/loadPlugin'
import { BJCastModule } from './BJCastModule'
import type { CastCall, CastMessage } from './messages'

/**
 * `process.send` exists only in a process started with a message channel; without one the message
 * is dropped.
 */
const say = (message: CastMessage) => void process.send?.(message)

const logAs = (log: keyof Logger) => (record: unknown, fields?: unknown) => {
  // An Error turned into JSON loses its message, so `err` travels as text under `reason`, and only
  // if there was one.
  const { err, ...others } = (fields ?? {}) as { err?: unknown }
  say({
    log,
    message: String(record),
    fields: { ...others, ...(err !== undefined && { reason: errorText(err) }) },
  })
}
const logger: Logger = {
  debug: logAs('debug'),
  info: logAs('info'),
  warn: logAs('warn'),
  error: logAs('error'),
  fatal: logAs('fatal'),
}

const castModule = new BJCastModule({
  platform: process.platform,
  file: process.argv[2] ?? '',
  logFolder: process.env.KORVANE_USERDATA_PATH ?? '.',
  logger,
  load: loadPlugin,
  castCallback: event => say({ event }),
})

process.on('message', (asked: CastCall) => {
  if (asked.call === 'start') void castModule.start(asked.target)
  else if (asked.call === 'initialize') void castModule.initialize()
  else castModule[asked.call]()
  // Closing the channel raises `disconnect` here as well, and the handler below then ends the
  // process. It also runs when the shell itself is gone.
  if (asked.call === 'destroy') process.disconnect()
})
process.on('disconnect', () => process.exit())
