/*
 * Keeps the login item as a launch agent, a property list in the user's Library/LaunchAgents that
 * the system reads when he signs in. The file is the whole state: if it has content the client
 * opens at login, and a mark within it says that it opens hidden. Registering schemes and setting
 * a badge do nothing here.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { CommonApplication, lastingCommand } from '#runtime/desktop/application'
import type { runTool } from '#runtime/desktop/runTool'
import type { Application } from '#runtime/types'

const starterName = 'korvane.client'
/** The system starts what is described there. It would open a program of the console in a terminal. */
const loginFile = () => join(homedir(), 'Library/LaunchAgents', `${starterName}.plist`)
/**
 * An XML comment changes nothing for the system; loginItem finds it again by a plain search in the
 * text.
 */
const hidden = '<!-- hidden -->'

/**
 * The ampersand has to go first, or the one in &lt; would be escaped again: a<b&c becomes
 * a&lt;b&amp;c.
 */
const text = (word: string) => `<string>${word.replaceAll('&', '&amp;').replaceAll('<', '&lt;')}</string>`

/**
 * Each word of the command is a string of its own in the array, so spaces in paths need no quotes.
 */
const starter = (command: readonly string[], openAsHidden: boolean) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">${openAsHidden ? hidden : ''}
<dict>
  <key>Label</key>${text(starterName)}
  <key>ProgramArguments</key><array>${lastingCommand(command).map(text).join('')}</array>
  <key>RunAtLoad</key><true/>
  <key>ProcessType</key>${text('Interactive')}
</dict>
</plist>
`

export class MacApplication extends CommonApplication {
  constructor(
    profile: string,
    private readonly run: typeof runTool,
  ) {
    super(profile)
  }

  /** The system learns the schemes from the record in the client's bundle. */
  async registerScheme() {}

  async loginItem() {
    // Any failure to read counts as no login item, not only a missing file.
    const found = await readFile(loginFile(), 'utf8').catch(() => '')
    return { openAtLogin: found !== '', openAsHidden: found.includes(hidden) }
  }

  async setLoginItem({
    openAtLogin,
    openAsHidden = false,
    command,
  }: Parameters<Application['setLoginItem']>[0]) {
    const file = loginFile()
    // With force it is no error that the file is already gone, so switching off twice works.
    if (!openAtLogin) return rm(file, { force: true })
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, starter(command, openAsHidden))
  }

  /** The icon in the dock is the browser's. */
  setBadge() {}

  override openSystemSettings(pane: string) {
    const address = `x-apple.systempreferences:com.apple.preference.security?${pane}`
    // Nobody waits for the tool, so a failure becomes a warning and not an unhandled rejection.
    this.run('/usr/bin/open', [address]).catch((error: Error) => process.emitWarning(error))
  }
}
