// The local service of this checkout, shared by its clients. Each client holds a connection to a small socket;
// the first one starts this program, and when the last connection is gone, however its client ended, it ends.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, openSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { join, relative } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'

const root = join(import.meta.dirname, '..')
const folder = join(root, '.data')
const logFile = join(folder, 'service.log')
const portFile = join(folder, 'service-port')

/** A client that starts itself again is away for a moment. */
const patience = 3000
const startLimit = 20_000

/** Socket paths are short by nature, so it is named from the working folder. */
const socketPath = () =>
  process.platform === 'win32'
    ? `\\\\.\\pipe\\korvane-${createHash('sha1').update(root).digest('hex').slice(0, 16)}`
    : relative(process.cwd(), join(folder, 'service.sock'))

const opened = socket =>
  new Promise((done, failed) => socket.once('connect', () => done(socket)).once('error', failed))

/** Joins the service, or starts it. Answers its address and what it had to say at its start. */
export async function joinLocalService() {
  const limit = Date.now() + startLimit
  let started
  for (;;) {
    try {
      const socket = await opened(connect(socketPath()))
      socket.on('error', () => {})
      const service = await new Promise((done, failed) => {
        let text = ''
        socket.on('data', part => {
          text += part
          if (text.endsWith('\n')) done(JSON.parse(text))
        })
        socket.on('close', () => failed(new Error('the local service ended')))
      })
      socket.unref()
      return service
    } catch (error) {
      if (started?.exitCode > 0 || Date.now() > limit) {
        throw new Error(`the local service does not start, see ${logFile}`, { cause: error })
      }
    }
    if (!started) {
      mkdirSync(folder, { recursive: true })
      console.log('· starting the local service')
      const log = openSync(logFile, 'a')
      started = spawn(process.execPath, [import.meta.filename], {
        cwd: root,
        detached: true,
        windowsHide: true,
        stdio: ['ignore', log, log],
      })
      started.unref()
    }
    await sleep(20)
  }
}

/** Links to the service are kept in messages, so it keeps its port while that is free. */
async function choosePort() {
  const free = port =>
    new Promise(done => {
      const probe = createServer()
      probe.on('error', () => done(undefined))
      probe.listen(port, '127.0.0.1', () => {
        const found = probe.address().port
        probe.close(() => done(found))
      })
    })
  let last = 0
  try {
    last = Number(readFileSync(portFile, 'utf8'))
  } catch {
    // The first start of this checkout.
  }
  const port = (last && (await free(last))) || (await free(0))
  writeFileSync(portFile, String(port))
  return port
}

async function isUp(url) {
  try {
    return (await fetch(`${url}/client-settings.json`)).ok
  } catch {
    return false
  }
}

async function serve() {
  const clients = new Set()
  let ending
  const end = () => {
    if (clients.size) return
    if (process.platform !== 'win32') rmSync(socketPath(), { force: true })
    // Not from outside: Windows would end it there and then.
    if (!process.emit('SIGTERM')) process.exit()
  }
  const endLater = () => {
    clearTimeout(ending)
    ending = setTimeout(end, patience)
  }
  const server = createServer(client => {
    clients.add(client)
    client.on('error', () => {})
    client.on('close', () => {
      clients.delete(client)
      endLater()
    })
    void service.then(found => client.write(`${JSON.stringify(found)}\n`))
  })
  const service = listen(server).then(startService)
  await service
  endLater()
}

async function startService() {
  truncateSync(logFile)
  const port = await choosePort()
  const url = `http://127.0.0.1:${port}`
  const program = join(root, 'dist/main/service.js')
  process.argv = [process.execPath, program, '--port', String(port), '--data', join(folder, 'service.sqlite')]
  await import(pathToFileURL(program).href)
  while (!(await isUp(url))) await sleep(10)
  return { url, greeting: readFileSync(logFile, 'utf8').trimEnd() }
}

/** Takes the socket. When another process has it, that one serves and this one ends. */
async function listen(server) {
  for (;;) {
    const error = await new Promise(done =>
      server.once('error', done).listen(socketPath(), () => done(undefined)),
    )
    if (!error) return
    if (error.code !== 'EADDRINUSE') throw error
    try {
      ;(await opened(connect(socketPath()))).destroy()
      process.exit(0)
    } catch {
      // Left behind by a service that was killed.
      rmSync(socketPath(), { force: true })
    }
  }
}

if (process.argv[1] === import.meta.filename) await serve()
