import { win32 } from 'node:path'
import type { Host } from '#runtime/desktop/host/host'
import type { DesktopFiles } from '#runtime/types'

/** With one letter before the colon it is a path. */
export const isAddress = (text: string) => /^[a-z][a-z\d+.-]+:/i.test(text) && URL.canParse(text)

/** By the names under which they register their programs, and where these lie when they do not. */
const browsers = {
  Edge: { file: 'msedge.exe', place: 'Microsoft\\Edge\\Application' },
  Chrome: { file: 'chrome.exe', place: 'Google\\Chrome\\Application' },
  Firefox: { file: 'firefox.exe', place: 'Mozilla Firefox' },
}

/** Of all programs of the computer, and of those that the user has installed for himself. */
const programFolders = () => {
  const { ProgramFiles = 'C:\\Program Files', LOCALAPPDATA } = process.env
  const folders = [ProgramFiles, process.env['ProgramFiles(x86)'] ?? 'C:\\Program Files (x86)', LOCALAPPDATA]
  return folders.filter(folder => folder !== undefined)
}

const chosenBrowser = {
  key: 'Software\\Microsoft\\Windows\\Shell\\Associations\\UrlAssociations\\http\\UserChoice',
  name: 'ProgId',
}

/** A command holds more than the program. */
const programIn = (command: string) => /^"([^"]+)"/.exec(command)?.[1] ?? command.split(/\s/, 1)[0]

export function createFiles(host: Host): DesktopFiles {
  const start = (target: string, words = '') => host.call('start', { target, words })
  /** What is registered for the user, else for the computer. */
  const registered = async (key: string) =>
    (await host.call('readRegistry', { key, name: '' })) ??
    (await host.call('readRegistry', { key, name: '', ofMachine: true })) ??
    ''

  /** The user's own browser comes first: its program may start where its link to addresses is broken. */
  async function* browserPrograms(): AsyncGenerator<[name: string, program: string]> {
    const chosen = await host.call('readRegistry', chosenBrowser)
    const command = chosen && (await registered(`Software\\Classes\\${chosen}\\shell\\open\\command`))
    const own = programIn(command ?? '')
    if (own) yield ['Default', own]
    for (const [name, { file, place }] of Object.entries(browsers)) {
      const known = await registered(`Software\\Microsoft\\Windows\\CurrentVersion\\App Paths\\${file}`)
      if (known) yield [name, known.replaceAll('"', '')]
      for (const folder of programFolders()) yield [name, win32.join(folder, place, file)]
    }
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
      const tried = new Set<string>()
      for await (const [name, program] of browserPrograms()) {
        const place = win32.resolve(program).toLowerCase()
        if (tried.has(place)) continue
        tried.add(place)
        try {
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
