/*
 * Tells the Linux desktop about the application through files and one signal: links of a scheme,
 * the start at login and the number on its icon. Schemes and login share the writer of starter
 * files, and the state of the login item is read back from its file, not remembered. Folders come
 * from the user's own list first and from the common class otherwise.
 */
import { readFileSync } from 'node:fs'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { CommonApplication, lastingCommand } from '#runtime/desktop/application'
import { type Bus, Variant } from '#runtime/desktop/linux/bus'
import { runTool } from '#runtime/desktop/runTool'
import type { Application } from '#runtime/types'

/**
 * An empty variable counts as unset, hence || here and below.
 */
export const configFolder = () => process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
export const dataFolder = () => process.env.XDG_DATA_HOME || join(homedir(), '.local/share')
const starterName = 'korvane.desktop'

/** A word of a command line as starter files write it; a percent sign stands for what is opened. */
const quoted = (word: string) =>
  `"${word
    .replace(/[\\"`$]/g, sign => `\\${sign}`)
    .replaceAll('\\', '\\\\')
    .replaceAll('%', '%%')}"`

/**
 * Words are escaped twice, for the quotes and for the file: a$b is written as "a\\$b", and 50% as
 * "50%%". The %u is added after that, as its percent sign must stay single.
 */
function starter(command: readonly string[], lines: string[]) {
  const head = ['[Desktop Entry]', 'Type=Application', 'Name=Korvane']
  return [
    ...head,
    `Exec=${lastingCommand(command).map(quoted).join(' ')}${lines.includes(opensLinks) ? ' %u' : ''}`,
    ...lines,
    '',
  ].join('\n')
}
/**
 * Doubles as the sign by which `starter` knows that the command takes a link.
 */
const opensLinks = 'NoDisplay=true'

/** The user's own folders, which many languages name in their own way. */
function userFolders(): Record<string, string | undefined> {
  let text = ''
  try {
    text = readFileSync(join(configFolder(), 'user-dirs.dirs'), 'utf8')
  } catch {
    // Without the file the English names hold.
  }
  // With the home /home/me, the line XDG_DOWNLOAD_DIR="$HOME/Load" gives /home/me/Load under
  // DOWNLOAD. Lines that begin with # do not match.
  const lines = text.matchAll(/^XDG_(\w+)_DIR="(.*)"$/gm)
  return Object.fromEntries([...lines].map(([, name, path]) => [name!, path!.replace(/^\$HOME/, homedir())]))
}

export class LinuxApplication extends CommonApplication {
  constructor(
    profile: string,
    private readonly session: () => Promise<Bus>,
  ) {
    super(profile)
  }

  override folder(name: Parameters<Application['folder']>[0]) {
    // Despite the cast, other names give undefined here and go on to the common class.
    const told = { downloads: 'DOWNLOAD', desktop: 'DESKTOP', documents: 'DOCUMENTS' }[name as 'downloads']
    return (told && userFolders()[told]) || super.folder(name)
  }

  async registerScheme(scheme: string, command: readonly string[]) {
    // The scheme becomes part of a file name and of a line in the starter, so slashes and line
    // breaks must be kept out.
    if (!/^[a-z][a-z\d+.-]*$/i.test(scheme)) throw new Error(`no scheme: ${scheme}`)
    const kind = `x-scheme-handler/${scheme}`
    const name = `korvane-${scheme}.desktop`
    const file = join(dataFolder(), 'applications', name)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, starter(command, [opensLinks, `MimeType=${kind};`]))
    const { code, stderr } = await runTool('xdg-mime', ['default', name, kind])
    if (code) throw new Error(`the scheme was not registered: ${stderr.trim()}`)
  }

  #loginFile() {
    return join(configFolder(), 'autostart', starterName)
  }

  async loginItem() {
    const text = await readFile(this.#loginFile(), 'utf8').catch(() => '')
    // The ^ matters: without it X-Korvane-Hidden=true, which asks for a hidden start, would count
    // as switched off.
    const openAtLogin = text !== '' && !/^Hidden=true$/m.test(text)
    return { openAtLogin, openAsHidden: openAtLogin && /^X-Korvane-Hidden=true$/m.test(text) }
  }

  async setLoginItem({
    openAtLogin,
    openAsHidden = false,
    command,
  }: Parameters<Application['setLoginItem']>[0]) {
    const file = this.#loginFile()
    // With force, a file that is already gone is no error.
    if (!openAtLogin) return rm(file, { force: true })
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, starter(command, openAsHidden ? ['X-Korvane-Hidden=true'] : []))
  }

  /** Docks that show numbers listen for this signal; the others never hear it. */
  setBadge(count: number) {
    // The type x is a 64-bit integer, hence the BigInt, which throws for a fraction. A count of 0
    // hides the number.
    const values = { count: new Variant('x', BigInt(count)), 'count-visible': new Variant('b', count > 0) }
    this.session().then(
      bus =>
        bus.signal('/', 'com.canonical.Unity.LauncherEntry', 'Update', [
          'sa{sv}',
          `application://${starterName}`,
          values,
        ]),
      () => {},
    )
  }
}
