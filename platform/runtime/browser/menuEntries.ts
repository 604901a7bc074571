import { readdir, readFile, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { appWindowClass } from '#runtime/browser/isolatedApp'

const list = (folder: string) => readdir(folder, { withFileTypes: true }).catch(() => [])

/** What names the app that an entry opens: the link itself, or the description in its bundle. */
const descriptionOf = (entry: string) => (entry.endsWith('.app') ? join(entry, 'Contents/Info.plist') : entry)

async function isFor(entry: string, id: string) {
  const text = await readFile(descriptionOf(entry)).catch(() => Buffer.alloc(0))
  return text.includes(id) || text.includes(Buffer.from(id, 'utf16le'))
}

/** Removes the entries of the app of that address from the folders and from those right in them. */
export async function removeEntries(folders: readonly string[], origin: string) {
  const id = appWindowClass(origin).replace('crx_', '')
  const below = await Promise.all(
    folders.map(async folder =>
      (await list(folder)).filter(entry => entry.isDirectory()).map(({ name }) => join(folder, name)),
    ),
  )
  for (const folder of [...folders, ...below.flat()]) {
    for (const { name } of await list(folder)) {
      const entry = join(folder, name)
      if (/\.(lnk|app)$/.test(name) && (await isFor(entry, id))) await rm(entry, { recursive: true })
    }
  }
}

/** Where the system's own tools do not make them: the start menu and the desktop, or the user's applications. */
function entryFolders(desktop: string) {
  if (process.platform === 'darwin') return [join(homedir(), 'Applications')]
  const { APPDATA } = process.env
  return APPDATA ? [join(APPDATA, 'Microsoft/Windows/Start Menu/Programs'), desktop] : []
}

/** The browser makes them some time after the app is installed. */
const pause = 10_000

/**
 * The browser puts each app that is installed in it among the user's programs. Opened from there it shows an empty
 * window, and keeps the client from starting.
 */
export async function hideFromMenus(origin: string, desktop: string) {
  if (process.platform === 'linux') return
  await sleep(pause, undefined, { ref: false })
  await removeEntries(entryFolders(desktop), origin)
}
