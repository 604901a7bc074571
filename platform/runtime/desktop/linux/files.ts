import { spawn } from 'node:child_process'
import { access, cp, mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, join, parse, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Bus, Service } from '#runtime/desktop/linux/bus'
import { RuntimeError } from '#runtime/errors'
import type { DesktopFiles } from '#runtime/types'

const fileManager: Service = {
  name: 'org.freedesktop.FileManager1',
  path: '/org/freedesktop/FileManager1',
  face: 'org.freedesktop.FileManager1',
}
const opener = 'xdg-open'
const reasons: Record<number, string> = {
  2: 'the file does not exist',
  3: 'no program opens it',
  4: 'its program could not be started',
}
/**
 * Some desktops run the program in the opener's place: then it does not end by itself. Others try one program after
 * the other before they give up, which takes seconds on a busy machine.
 */
const patience = 10_000

function openWithProgram(target: string) {
  return new Promise<number>((done, failed) => {
    const child = spawn(opener, [target], { detached: true, stdio: 'ignore' })
    const timer = setTimeout(() => done(0), patience)
    child.on('error', error => {
      clearTimeout(timer)
      failed(new RuntimeError('NotSupported', `opening needs the program ${opener}`, { cause: error }))
    })
    child.on('exit', code => {
      clearTimeout(timer)
      done(code ?? 1)
    })
    child.unref()
  })
}

/** As the desktops agreed: the file in one folder, a note of where it came from in another. */
async function moveToTrash(path: string, trash: string) {
  const from = resolve(path)
  await access(from)
  await mkdir(join(trash, 'files'), { recursive: true, mode: 0o700 })
  await mkdir(join(trash, 'info'), { recursive: true, mode: 0o700 })
  const { name, ext } = parse(from)
  const now = new Date()
  const time = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 19)
  const note = `[Trash Info]\nPath=${encodeURI(from)}\nDeletionDate=${time}\n`
  for (let copy = 1; ; copy++) {
    const place = copy === 1 ? basename(from) : `${name}.${copy}${ext}`
    const info = join(trash, 'info', `${place}.trashinfo`)
    try {
      // The note takes the name: whoever makes it owns the place.
      await writeFile(info, note, { flag: 'wx' })
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue
      throw error
    }
    try {
      return await move(from, join(trash, 'files', place))
    } catch (error) {
      await rm(info, { force: true })
      throw error
    }
  }
}

async function move(from: string, to: string) {
  try {
    await rename(from, to)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
    await cp(from, to, { recursive: true, preserveTimestamps: true })
    await rm(from, { recursive: true })
  }
}

export function createFiles(session: () => Promise<Bus>, dataFolder: string): DesktopFiles {
  const open = async (path: string) => {
    const code = await openWithProgram(resolve(path))
    if (code) throw new Error(`${path} cannot be opened: ${reasons[code] ?? `${opener} failed`}`)
  }
  return {
    open,
    async openExternal(url) {
      return URL.canParse(url) && (await openWithProgram(url)) === 0
    },
    async showInFolder(path) {
      try {
        const address = pathToFileURL(resolve(path)).href
        await (await session()).call(fileManager, 'ShowItems', ['ass', [address], ''])
      } catch {
        // File managers that cannot point at a file still show its folder.
        await open(dirname(resolve(path)))
      }
    },
    moveToTrash: path => moveToTrash(path, join(dataFolder, 'Trash')),
  }
}
