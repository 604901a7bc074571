import { watch as watchSystem } from 'node:fs'
import { lstat, realpath } from 'node:fs/promises'
import { basename, dirname, join, relative, sep } from 'node:path'
import { type FSWatcher, watch } from 'chokidar'
import type { WatchedChange } from '#constant/channels/files'
import { isHiddenFile } from '#constant/fileNames'
import { scan, wholeDisk } from './scan'

/** Where a whole file is not announced, it counts once nothing has been written for this long. */
const writingEnds = 2000

const announcement = 300

/**
 * A folder whose place another one takes at once, as builds and swaps do, goes unannounced, and the watch stays with
 * the old one. The folder above has seen it: such a folder is watched anew, as one that was removed and came back.
 */
function followReplaced(watcher: FSWatcher) {
  const waits = new Map<string, NodeJS.Timeout>()
  const settle = (path: string) => {
    clearTimeout(waits.get(path))
    waits.delete(path)
  }
  async function check(path: string) {
    waits.delete(path)
    const status = await lstat(path).catch(() => undefined)
    if (watcher.closed || !status?.isDirectory()) return
    watcher._remove(dirname(path), basename(path), true)
    watcher.add(path, undefined, true)
  }
  watcher.on('addDir', settle)
  watcher.on('unlinkDir', settle)
  watcher.on('raw', (event, name: string | null, origin) => {
    if (event !== 'rename' || !name || isHiddenFile(name)) return
    const { watchedPath } = origin as { watchedPath: string }
    const path = join(watchedPath, name)
    settle(path)
    waits.set(
      path,
      setTimeout(() => void check(path), announcement),
    )
  })
}

type Tell = (change: WatchedChange) => void

/**
 * Windows lets nobody rename a folder while one in it is open. So the top alone is open there. It tells at which path
 * below something has happened, and not what.
 */
export async function watchFromTop(top: string, tell: Tell) {
  const folder = wholeDisk(top)
  const waits = new Map<string, NodeJS.Timeout>()
  /** Something came there, or went. */
  const moved = new Set<string>()
  async function look(path: string) {
    waits.delete(path)
    const hasMoved = moved.delete(path)
    const { kind, isUnreadable } = await scan(path, { entersLinks: false })
    // the system finds it by its old name, too, where only capitals have changed
    const isRenamed =
      hasMoved && kind !== 'none' && basename(await realpath(path).catch(() => path)) !== basename(path)
    if (isRenamed || (kind === 'none' && !isUnreadable)) tell({ kind: 'unlinkDir', path })
    else if (kind === 'folder' && hasMoved) tell({ kind: 'addDir', path })
    else if (kind === 'file') tell({ kind: hasMoved ? 'add' : 'change', path })
  }
  const watcher = watchSystem(folder, { recursive: true }, (event, name) => {
    // more has happened than the system could note
    if (!name) return tell({ kind: 'addDir', path: top })
    if (name.split(sep).some(isHiddenFile)) return
    const path = join(folder, name)
    if (event === 'rename') moved.add(path)
    clearTimeout(waits.get(path))
    waits.set(
      path,
      setTimeout(() => void look(path), writingEnds),
    )
  })
  watcher.on('error', error => tell({ kind: 'error', path: top, message: String(error) }))
  return {
    async close() {
      watcher.close()
      for (const wait of waits.values()) clearTimeout(wait)
    },
  }
}

/** Tells what happens in a folder from now on. It ends with `close`. */
export async function watchFolder(folder: string, tell: Tell): Promise<{ close(): Promise<void> }> {
  if (process.platform === 'win32') return watchFromTop(folder, tell)
  const watcher = watch(folder, {
    ignoreInitial: true,
    followSymlinks: false,
    // it would leave out every name that ends in "~"
    atomic: false,
    // what lies above the folder is none of its business
    ignored: path => relative(folder, path).split(sep).some(isHiddenFile),
  })
  for (const kind of ['add', 'addDir', 'change', 'unlink', 'unlinkDir'] as const) {
    watcher.on(kind, path => tell({ kind, path }))
  }
  watcher.on('error', error => tell({ kind: 'error', path: folder, message: String(error) }))
  await new Promise<void>(done => watcher.once('ready', done))
  followReplaced(watcher)
  return watcher
}
