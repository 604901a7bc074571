import { CommonApplication } from '#runtime/desktop/application'
import { quoted, runScript } from '#runtime/desktop/macos/script'
import type { runTool } from '#runtime/desktop/runTool'
import type { Application } from '#runtime/types'

/** What the user knows as the program: the bundle around it. */
export const bundleOf = (program: string) => /^.*?\.app(?=\/)/.exec(program)?.[0] ?? program

export class MacApplication extends CommonApplication {
  readonly #bundle = quoted(bundleOf(process.execPath))

  constructor(
    profile: string,
    private readonly run: typeof runTool,
  ) {
    super(profile)
  }

  #tellLoginItems(...lines: string[]) {
    return runScript(this.run, ['tell application "System Events"', ...lines, 'end tell'])
  }

  /** The system learns the schemes from the record in the client's bundle. */
  async registerScheme() {}

  async loginItem() {
    const hidden = await this.#tellLoginItems(`get hidden of every login item whose path is ${this.#bundle}`)
    return { openAtLogin: Boolean(hidden), openAsHidden: Boolean(hidden?.startsWith('true')) }
  }

  async setLoginItem({ openAtLogin, openAsHidden = false }: Parameters<Application['setLoginItem']>[0]) {
    const item = `{path:${this.#bundle}, hidden:${openAsHidden}}`
    await this.#tellLoginItems(
      `delete (every login item whose path is ${this.#bundle})`,
      ...(openAtLogin ? [`make login item at end with properties ${item}`] : []),
    )
  }

  /** The icon in the dock is the browser's. */
  setBadge() {}

  override openSystemSettings(pane: string) {
    const address = `x-apple.systempreferences:com.apple.preference.security?${pane}`
    this.run('/usr/bin/open', [address]).catch((error: Error) => process.emitWarning(error))
  }
}
