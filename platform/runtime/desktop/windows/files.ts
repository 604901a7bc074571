import { win32 } from 'node:path'
import type { Host } from '#runtime/desktop/host/host'
import type { DesktopFiles } from '#runtime/types'

/** With one letter before the colon it is a path. */
const isAddress = (text: string) => /^[a-z][a-z\d+.-]+:/i.test(text) && URL.canParse(text)

export function createFiles(host: Host): DesktopFiles {
  const start = (target: string, words = '') => host.call('start', { target, words })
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
