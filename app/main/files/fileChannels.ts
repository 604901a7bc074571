import { existsSync } from 'node:fs'
import { access, cp, mkdir, open, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { unzip, zip } from '#main/files/archive'
import { freePath } from '#main/files/freePath'
import { scan } from '#main/files/scan'
import { removablePaths, wholePath } from '#main/files/wholePath'
import { isWin } from '#main/platform'
import type { Shell } from '#main/types'
import { ensureFolder } from '#runtime/downloads/ensureFolder'
import { readKey } from '#runtime/desktop/windows/registryTool'

const exists = async (path: string) => {
  try {
    await access(path)
    return true
  } catch {
    return false
  }
}

async function ensureFile(path: string) {
  await ensureFolder(dirname(path))
  await (await open(path, 'a')).close()
}

async function move(from: string, to: string) {
  await ensureFolder(dirname(to))
  try {
    await rename(from, to)
  } catch {
    await cp(from, to, { recursive: true })
    await rm(from, { recursive: true, force: true })
  }
}

const longestWindowsPath = 259

async function countFiles(folder: string) {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  const paths = entries.filter(entry => !entry.isDirectory()).map(entry => join(entry.parentPath, entry.name))
  return { count: paths.length, isWindowsSafe: paths.every(path => path.length <= longestWindowsPath) }
}

/** The client's own pages work with the user's files. What they wait for must be small. */
export function registerFileChannels({ router, runtime }: Pick<Shell, 'router' | 'runtime'>) {
  router.onSync('fs-existsSync', (_from, path) => exists(path))
  router.onSync('fs-statSync', async (_from, path) => {
    const status = await stat(path)
    const { dev, ino, mode, size, atimeMs, mtimeMs, ctimeMs, birthtimeMs } = status
    const kinds = { isFile: status.isFile(), isDirectory: status.isDirectory() }
    return { dev, ino, mode, size, atimeMs, mtimeMs, ctimeMs, birthtimeMs, ...kinds }
  })
  router.onSync('fs-ensureFileSync', (_from, path) => ensureFile(wholePath(path)))
  router.onSync('fs-readFileSync', (_from, path, encoding) => readFile(path, encoding as BufferEncoding))
  router.onSync('fs-readdirSync', (_from, path) => readdir(path))
  async function remove(_from: unknown, paths: string[]) {
    for (const path of removablePaths(paths)) await rm(path, { recursive: true, force: true })
  }
  router.onSync('fs-rm', remove)
  router.handle('fs-rm', remove)

  router.handle('fs-mkdir', async (_from, path, options) => {
    if (await exists(path)) return true
    await mkdir(wholePath(path), options)
    return false
  })
  router.handle('fs-writeFile', (_from, path, data) => writeFile(wholePath(path), data))
  router.handle('fs-exists', (_from, path) => exists(path))
  router.handle('fs-readText', (_from, path) => readFile(path, 'utf8'))
  router.handle('fs-move', (_from, from, to) => move(wholePath(from), wholePath(to)))
  router.handle('fs-copy', (_from, from, to) => cp(from, wholePath(to), { recursive: true }))
  router.handle('fs-count', (_from, path) => countFiles(path))
  router.handle('fs-scan', (_from, paths, options) => Promise.all(paths.map(path => scan(path, options))))
  router.handle('fs-unique-location', (_from, path, taken = []) => {
    const promised = new Set(taken.map(one => one.toLowerCase()))
    return freePath(path, candidate => promised.has(candidate.toLowerCase()) || existsSync(candidate))
  })
  router.handle('fs-address', async (_from, path) => {
    const { size } = await stat(path)
    return { address: runtime.fileAddress(path), size }
  })
  router.handle('fs-zip', (_from, plan) => zip({ ...plan, output: wholePath(plan.output) }))
  router.handle('extract-zip', (_from, path, folder) => unzip(path, wholePath(folder)))
  router.handle('regedit-list', async (_from, key) => {
    if (!isWin) throw new Error('there is no registry on this system')
    return { [key]: { values: await readKey(key) } }
  })
  router.handle('clipboard-writeImage', async (_from, given) => {
    const picture = typeof given === 'string' ? await runtime.images.load(given) : given
    await runtime.desktop.clipboard.write({ image: await runtime.images.convert(picture, { type: 'png' }) })
  })
}
