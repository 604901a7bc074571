import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { CommonApplication } from '#runtime/desktop/application'
import type { Host } from '#runtime/desktop/host/host'
import type { HostCalls } from '#runtime/desktop/host/protocol'
import type { Application } from '#runtime/types'

/** A word of a command line as programs take it apart: backslashes count double before a quote alone. */
const quoted = (word: string) => `"${word.replace(/(\\*)"/g, '$1$1\\"').replace(/\\+$/, '$&$&')}"`
export const commandLine = (words: readonly string[]) => words.map(quoted).join(' ')

/**
 * The system opens a console for Node, which would stay and end the client when it is closed; and at the login it takes
 * short commands alone. So a file holds the command and the browser of the profile, and starts it apart.
 */
const starterOf = ([, ...words]: readonly string[], browser = process.env.KORVANE_CHROMIUM) => `
${browser ? `process.env.KORVANE_CHROMIUM ??= ${JSON.stringify(browser)}` : ''}
const words = [...${JSON.stringify(words)}, ...process.argv.slice(2)]
require('node:child_process').spawn(process.execPath, words, { detached: true, stdio: 'ignore' }).unref()
`

const atLogin = { key: 'Software\\Microsoft\\Windows\\CurrentVersion\\Run', name: 'Korvane' }
const hiddenAtLogin = { key: 'Software\\Korvane', name: 'OpenAsHidden' }

export class WindowsApplication extends CommonApplication {
  constructor(
    profile: string,
    private readonly host: Host,
    private readonly folders: HostCalls['folders'][1],
  ) {
    super(profile)
  }

  override folder(name: Parameters<Application['folder']>[0]) {
    return this.folders[name as 'downloads'] || super.folder(name)
  }

  async #starter(command: readonly string[]) {
    const file = join(this.profile, 'start.cjs')
    await writeFile(file, starterOf(command))
    return commandLine([command[0]!, file])
  }

  async registerScheme(scheme: string, command: readonly string[]) {
    if (!/^[a-z][a-z\d+.-]*$/i.test(scheme)) throw new Error(`no scheme: ${scheme}`)
    const key = `Software\\Classes\\${scheme}`
    const write = (below: string, name: string, value: string) =>
      this.host.call('writeRegistry', { key: key + below, name, value })
    await write('', '', `URL:${scheme}`)
    await write('', 'URL Protocol', '')
    await write('\\shell\\open\\command', '', `${await this.#starter(command)} -- "%1"`)
  }

  async loginItem() {
    const [command, hidden] = await Promise.all([
      this.host.call('readRegistry', atLogin),
      this.host.call('readRegistry', hiddenAtLogin),
    ])
    const openAtLogin = Boolean(command)
    return { openAtLogin, openAsHidden: openAtLogin && hidden === '1' }
  }

  async setLoginItem({
    openAtLogin,
    openAsHidden = false,
    command,
  }: Parameters<Application['setLoginItem']>[0]) {
    const { host } = this
    await host.call('writeRegistry', { ...hiddenAtLogin, ...(openAtLogin && openAsHidden && { value: '1' }) })
    const value = openAtLogin ? await this.#starter(command) : undefined
    await host.call('writeRegistry', { ...atLogin, value })
  }

  /** Its taskbar shows no numbers. */
  setBadge() {}
}
