import { chmod, lstat, rename, rm, stat } from 'node:fs/promises'
import { type Server, connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isWin } from '#main/platform'

export const WINDOWS_PIPE_NAME = '\\\\.\\pipe\\korvane-cli'
export const SOCKET_NAME = 'korvane-cli.sock'

export const getCliSocketPath = (): string => (isWin ? WINDOWS_PIPE_NAME : join(tmpdir(), SOCKET_NAME))

/** Whether another client already listens there. */
const answers = (path: string) =>
  new Promise<boolean>(done => {
    const socket = connect(path)
    const end = (isThere: boolean) => {
      socket.destroy()
      done(isThere)
    }
    socket.once('connect', () => end(true))
    socket.once('error', () => end(false))
  })

const listen = (server: Server, path: string) =>
  new Promise<void>((done, failed) => {
    server.once('error', failed)
    server.listen(path, () => {
      server.off('error', failed)
      done()
    })
  })

/** Device and inode: the same file, whatever its name. */
async function identityOf(path: string) {
  const { dev, ino } = await stat(path).catch(() => ({ dev: 0, ino: 0 }))
  return `${dev}:${ino}`
}

/** Another user's would be told what this user's tools want of the client. */
async function isStrangers(path: string) {
  const owner = (await lstat(path).catch(() => undefined))?.uid
  return !isWin && owner !== undefined && owner !== process.getuid?.()
}

/** The one address for all clients of this computer: whoever has it keeps it. */
export function socketPlace(path = getCliSocketPath()) {
  let own = ''

  return {
    path,
    /** False when another client is there. A file that one left behind which crashed is replaced. */
    async take(server: Server): Promise<boolean> {
      if (!(await isStrangers(path)) && (await answers(path))) return false
      if (isWin) {
        await listen(server, path)
        return true
      }
      // Under its own name until it is this user's alone. The server removes that name at its end, and no other.
      const made = `${path}.${process.pid}`
      await rm(made, { force: true })
      await listen(server, made)
      await chmod(made, 0o600)
      own = await identityOf(made)
      try {
        await rename(made, path)
      } catch (cause) {
        own = ''
        server.close()
        throw new Error(`${path} belongs to another user`, { cause })
      }
      return true
    },
    /** Two that start at the same moment may both have taken it: the later one stays. */
    isOwn: async () => isWin || (own !== '' && (await identityOf(path)) === own),
    async leave() {
      if (!isWin && own && (await identityOf(path)) === own) await rm(path, { force: true })
      own = ''
    },
  }
}
export type SocketPlace = ReturnType<typeof socketPlace>
