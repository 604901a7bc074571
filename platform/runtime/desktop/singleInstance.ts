import { createHash } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { lstat, realpath, rename, rm } from 'node:fs/promises'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir, userInfo } from 'node:os'
import { join, resolve } from 'node:path'

export interface SecondStart {
  argv: string[]
  cwd: string
}

/** How long a running client has to say that it took the arguments. */
const patience = 5000

/** Whether other users are kept out of a folder, so that nobody else can take the place of the running client. */
async function isClosed(folder: string, uid: number) {
  const found = await lstat(folder).catch(() => undefined)
  return found?.isDirectory() === true && found.uid === uid && !(found.mode & 0o077)
}

/**
 * A socket of this user whose name stands for the profile: socket paths may not be long, profile paths may. The first
 * address is where a client listens. It is the same whatever the environment of a start says; by the others go clients
 * that believed theirs.
 */
async function addressesOf(profile: string): Promise<[own: string, ...others: string[]]> {
  // a link to the folder leads to the same client
  const place = await realpath(profile).catch(() => resolve(profile))
  const name = createHash('sha256').update(place).digest('hex').slice(0, 20)
  if (process.platform === 'win32') return [`\\\\.\\pipe\\korvane-${userInfo().username}-${name}`]
  const { uid } = userInfo()
  const folder = join(process.platform === 'linux' ? '/tmp' : tmpdir(), `korvane-${uid}`)
  // `mkdir` would say that the folder above is missing where the disk is full.
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const shared = (await isClosed(folder, uid)) ? [join(folder, name)] : []
  // there as long as the user is signed in to the system
  const session = `/run/user/${uid}`
  const lasting = (await isClosed(session, uid)) ? [join(session, `korvane-${name}`)] : []
  const [own, ...others] = [...lasting, ...shared]
  if (!own) throw new Error(`${folder} is open to other users`)
  const told = process.env.XDG_RUNTIME_DIR
  if (told) others.push(join(told, `korvane-${name}`))
  return [own, ...others.filter(other => other !== own)]
}

/** Hands the arguments to the client that runs with the profile. False when there is none. */
export async function callRunning(profile: string, start: SecondStart) {
  const [own, ...others] = await addressesOf(profile)
  return (await handOver(own, start)) || callElsewhere(others, start)
}

async function callElsewhere(addresses: readonly string[], start: SecondStart) {
  // the folder may be another user's
  for (const address of addresses) if (await handOver(address, start).catch(() => false)) return true
  return false
}

/** False when nobody listens. */
function handOver(address: string, start: SecondStart) {
  return new Promise<boolean>((done, failed) => {
    const socket = connect(address, () => socket.write(`${JSON.stringify(start)}\n`))
    socket.setTimeout(patience, () => socket.destroy(new Error('the running client does not answer')))
    socket.on('data', () => {
      socket.destroy()
      done(true)
    })
    socket.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT' || error.code === 'ECONNREFUSED') done(false)
      else failed(error)
    })
    socket.on('end', () => failed(new Error('the running client did not take the arguments')))
  })
}

const listen = (server: Server, address: string) =>
  new Promise<boolean>((done, failed) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? done(false) : failed(error),
    )
    server.listen(address, () => done(true))
  })

function receive(socket: Socket, onSecondStart: (start: SecondStart) => void) {
  let text = ''
  socket.on('error', () => {})
  socket.on('data', part => {
    text += part.toString()
    if (!text.endsWith('\n')) return
    const start = readStart(text)
    text = ''
    if (!start) return socket.destroy()
    socket.end('taken\n')
    onSecondStart(start)
  })
}

function readStart(text: string): SecondStart | undefined {
  try {
    const { argv, cwd } = JSON.parse(text) as Partial<SecondStart>
    const isStart =
      Array.isArray(argv) && argv.every(word => typeof word === 'string') && typeof cwd === 'string'
    return isStart ? { argv, cwd } : undefined
  } catch {
    return undefined
  }
}

/**
 * A client that was killed leaves its socket behind. Another start may have put a living one in its place since
 * we asked, so it is moved away first and asked once more. True when that one took the arguments.
 */
async function removeStale(address: string, start: SecondStart) {
  const aside = `${address}.${process.pid}`
  try {
    await rename(address, aside)
  } catch {
    return false
  }
  if (await handOver(aside, start)) {
    await rename(aside, address)
    return true
  }
  await rm(aside, { force: true })
  return false
}

/**
 * One client for each profile. Answers what frees the profile again, or nothing when another client has it:
 * that one was given the arguments.
 */
export async function takeProfile(
  profile: string,
  start: SecondStart,
  onSecondStart: (start: SecondStart) => void,
): Promise<(() => Promise<void>) | undefined> {
  const [address, ...others] = await addressesOf(profile)
  if (await callElsewhere(others, start)) return undefined
  for (;;) {
    const server = createServer(socket => receive(socket, onSecondStart))
    if (await listen(server, address)) {
      server.unref()
      return () => new Promise(done => server.close(() => done()))
    }
    if (await handOver(address, start)) return undefined
    if (await removeStale(address, start)) return undefined
  }
}
