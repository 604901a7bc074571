import { win32 } from 'node:path'
import type { Host } from '#runtime/desktop/host/host'
import type { DesktopFiles } from '#runtime/types'

/** With one letter before the colon it is a path. */
const isAddress = (text: string) => /^[a-z][a-z\d+.-]+:/i.test(text) && URL.canParse(text)

/** By the names under which they register their programs. */
const browsers = { Edge: 'msedge.exe', Chrome: 'chrome.exe', Firefox: 'firefox.exe' }

export function createFiles(host: Host): DesktopFiles {
  const start = (target: string, words = '') => host.call('start', { target, words })
  const programOf = async (name: string) => {
    const place = { key: `Software\\Microsoft\\Windows\\CurrentVersion\\App Paths\\${name}`, name: '' }
    const found =
      (await host.call('readRegistry', place)) ??
      (await host.call('readRegistry', { ...place, ofMachine: true }))
    return found?.replaceAll('"', '')
  }
  return {
    async openExternal(url) {
      return (
        isAddress(url) &&
        start(url).then(
          () => true,
          () => false,
        )
      )
    },
    async openElsewhere(url) {
      if (!/^https?:/i.test(url)) return undefined
      for (const [name, file] of Object.entries(browsers)) {
        try {
          const program = await programOf(file)
          if (!program) continue
          // Nothing in an address ends the quotes around it.
          await start(program, `"${new URL(url).href.replaceAll('"', '%22')}"`)
          return name
        } catch {
          // The next one may start.
        }
      }
      return undefined
    },
    async open(path) {
      await start(win32.resolve(path)).catch((error: Error) => {
        throw new Error(`${path} cannot be opened: ${error.message}`, { cause: error })
      })
    },
    async showInFolder(path) {
      const file = win32.resolve(path)
      if (file.includes('"')) throw new Error(`${path} is no path`)
      await start('explorer.exe', `/select,"${file}"`)
    },
    moveToTrash: path => host.call('moveToTrash', { path: win32.resolve(path) }),
  }
}
