/*
 * Opens links and files with the system's open tool and leaves the trash to the host; a link that
 * fails answers false, while a path that fails rejects with what the tool wrote.
 */
import { resolve } from 'node:path'
import type { Host } from '#runtime/desktop/host/host'
import type { runTool } from '#runtime/desktop/runTool'
import type { DesktopFiles } from '#runtime/types'

export function createFiles(host: Host, run: typeof runTool): DesktopFiles {
  const open = (...words: string[]) => run('/usr/bin/open', words)
  return {
    openExternal: async url => URL.canParse(url) && (await open(url)).code === 0,
    async open(path) {
      // An absolute path starts with a slash, so a file named -a is not taken for an option.
      const { code, stderr } = await open(resolve(path))
      if (code) throw new Error(`${path} cannot be opened: ${stderr.trim()}`)
    },
    async showInFolder(path) {
      const { code, stderr } = await open('-R', resolve(path))
      if (code) throw new Error(`${path} cannot be shown: ${stderr.trim()}`)
    },
    moveToTrash: path => host.call('moveToTrash', { path: resolve(path) }),
  }
}
