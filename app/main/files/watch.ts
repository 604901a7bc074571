import { lstat } from 'node:fs/promises'
import { basename, dirname, join, relative, sep } from 'node:path'
import { type FSWatcher, watch } from 'chokidar'
import type { WatchedChange } from '#constant/channels/files'
import { isHiddenFile } from '#constant/fileNames'

/** Where a whole file is not announced, it counts once nothing has been written for this long. */
const written = { stabilityThreshold: 2000, pollInterval: 100 }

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

/** Tells what happens in a folder from now on. It ends with `close`. */
export async function watchFolder(folder: string, tell: (change: WatchedChange) => void) {
  const watcher = watch(folder, {
    ignoreInitial: true,
    followSymlinks: false,
    // it would leave out every name that ends in "~"
    atomic: false,
    // what lies above the folder is none of its business
    ignored: path => relative(folder, path).split(sep).some(isHiddenFile),
    awaitWriteFinish: process.platform === 'win32' && written,
  })
  for (const kind of ['add', 'addDir', 'change', 'unlink', 'unlinkDir'] as const) {
    watcher.on(kind, path => tell({ kind, path }))
  }
  watcher.on('error', error => tell({ kind: 'error', path: folder, message: String(error) }))
  await new Promise<void>(done => watcher.once('ready', done))
  followReplaced(watcher)
  return watcher
}
