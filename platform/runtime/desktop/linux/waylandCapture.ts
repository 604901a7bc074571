import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { decodePng } from '#runtime/desktop/picture'
import { RuntimeError } from '#runtime/errors'

const run = promisify(execFile)

export const isWaylandSession = ({ XDG_SESSION_TYPE, WAYLAND_DISPLAY } = process.env) =>
  process.platform === 'linux' && (XDG_SESSION_TYPE === 'wayland' || Boolean(WAYLAND_DISPLAY))

const program = `
const [, library, kind, id] = process.argv
const found = require(library)[kind].all().find(one => one.id() === Number(id))
process.stdout.write(found.captureImageSync().toPngSync())`

/**
 * In a Wayland session the library asks the desktop for each picture. Where that has none to give, or the user says no,
 * the library ends the process that it runs in: so it gets one of its own. The picture goes through a file, which
 * nobody else may see, and which would lie in one folder for all users of the computer.
 */
export async function captureApart(kind: 'Monitor' | 'Window', id: number) {
  const library = createRequire(import.meta.url).resolve('node-screenshots')
  const folder = await mkdtemp(join(tmpdir(), 'capture-'))
  const env = { ...process.env, TMPDIR: folder }
  const options = { encoding: 'buffer', maxBuffer: 1 << 28, env } as const
  const { stdout } = await run(process.execPath, ['-e', program, library, kind, String(id)], options)
    .catch((cause: unknown) => {
      throw new RuntimeError('NotSupported', 'the desktop gives no picture of the screen', { cause })
    })
    .finally(() => rm(folder, { recursive: true, force: true }))
  const { width, height, pixels } = await decodePng(stdout)
  return { width, height, toPng: async () => stdout, toRaw: async () => pixels }
}
