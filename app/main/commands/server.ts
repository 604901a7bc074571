import { createServer, type Server, type Socket } from 'node:net'
import type { SocketPlace } from '#main/commands/socketPlace'
import type { CliResult } from '#main/commands/results'
import type { Logger } from '#main/types'

const lineLimit = 1024 * 1024
const linePatience = 10_000
/** A tool may have closed its side once its request is out. */
const waitsForAnswers = { allowHalfOpen: true }

/** The first line that comes in; nothing when none does. */
function readLine(socket: Socket): Promise<string | undefined> {
  return new Promise((done, failed) => {
    let text = ''
    // Decodes characters whole, wherever the data was cut.
    socket.setEncoding('utf8')
    const timer = setTimeout(stop, linePatience)

    function stop() {
      clearTimeout(timer)
      socket.off('data', read)
      // What follows is not wanted, but has to be taken for the connection to end.
      socket.resume()
      done(undefined)
    }
    function read(part: string) {
      text += part
      const length = text.indexOf('\n')
      if (length >= 0) done(text.slice(0, length))
      else if (text.length > lineLimit) failed(new Error('CLI request is too long'))
      else return
      stop()
    }
    socket.on('data', read)
    socket.once('end', stop)
    socket.once('close', stop)
  })
}

/** Listens for tools on this computer: a line with a request, a line with its result. */
export function createCliServer(
  place: SocketPlace,
  onCommand: (request: unknown) => Promise<CliResult>,
  logger: Logger,
) {
  let server: Server | undefined

  async function answer(socket: Socket): Promise<CliResult | undefined> {
    try {
      const line = await readLine(socket)
      return line === undefined ? undefined : await onCommand(JSON.parse(line.trim() || '{}'))
    } catch (error) {
      logger.error('处理 CLI socket 命令失败', { error })
      const message = error instanceof Error && error.message
      return { ok: false, code: 'CLI_SERVER_ERROR', error: message || 'Unknown error' }
    }
  }

  async function serve(socket: Socket) {
    socket.on('error', error => logger.warn('CLI socket 连接异常', { error }))
    const result = await answer(socket)
    if (socket.writable) socket.end(result ? `${JSON.stringify(result)}\n` : '')
  }

  function stopCliServer() {
    const stopped = server
    server = undefined
    // Open connections still get their answers.
    stopped?.close()
    return place.leave()
  }

  return {
    isCliServerRunning: async () => server !== undefined && (await place.isOwn()),
    /** False while another client answers at the place. */
    async startCliServer(): Promise<boolean> {
      if (server) await stopCliServer()
      const made = createServer(waitsForAnswers, socket => void serve(socket))
      if (!(await place.take(made))) return false
      made.on('error', error => logger.error('CLI socket 服务异常', { error }))
      server = made
      logger.info('CLI socket 服务已启动', { socketPath: place.path })
      return true
    },
    stopCliServer,
  }
}
