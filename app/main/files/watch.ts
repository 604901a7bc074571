import { relative, sep } from 'node:path'
import { watch } from 'chokidar'
import { type WatchedChange } from '#constant/channels/files'

/** Hidden files, and those that office programs lay beside an open document. */
const isPassing = (name: string) => name.startsWith('.') || name.startsWith('~$')

/** Where a whole file is not announced, it counts once nothing has been written for this long. */
const written = { stabilityThreshold: 2000, pollInterval: 100 }

/** Tells what happens in a folder from now on. It ends with `close`. */
export async function watchFolder(folder: string, tell: (change: WatchedChange) => void) {
  const watcher = watch(folder, {
    ignoreInitial: true,
    followSymlinks: false,
    // what lies above the folder is none of its business
    ignored: path => relative(folder, path).split(sep).some(isPassing),
    awaitWriteFinish: process.platform === 'win32' && written,
  })
  for (const kind of ['add', 'addDir', 'change', 'unlink', 'unlinkDir'] as const) {
    watcher.on(kind, path => tell({ kind, path }))
  }
  watcher.on('error', error => tell({ kind: 'error', path: folder, message: String(error) }))
  await new Promise<void>(done => watcher.once('ready', done))
  return watcher
}
