import { CommonApplication } from '#runtime/desktop/application'
import type { Host } from '#runtime/desktop/host/host'
import type { HostCalls } from '#runtime/desktop/host/protocol'
import type { Application } from '#runtime/types'

/** A word of a command line as programs take it apart: backslashes count double before a quote alone. */
const quoted = (word: string) => `"${word.replace(/(\\*)"/g, '$1$1\\"').replace(/\\+$/, '$&$&')}"`
export const commandLine = (words: readonly string[]) => words.map(quoted).join(' ')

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

  async registerScheme(scheme: string, command: readonly string[]) {
    if (!/^[a-z][a-z\d+.-]*$/i.test(scheme)) throw new Error(`no scheme: ${scheme}`)
    const key = `Software\\Classes\\${scheme}`
    const write = (below: string, name: string, value: string) =>
      this.host.call('writeRegistry', { key: key + below, name, value })
    await write('', '', `URL:${scheme}`)
    await write('', 'URL Protocol', '')
    await write('\\shell\\open\\command', '', `${commandLine(command)} "%1"`)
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
    await host.call('writeRegistry', { ...atLogin, ...(openAtLogin && { value: commandLine(command) }) })
  }

  /** Its taskbar shows no numbers. */
  setBadge() {}
}
