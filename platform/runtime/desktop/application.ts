import { spawn, spawnSync } from 'node:child_process'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { systemLocale } from '#runtime/desktop/systemLocale'
import { Emitter } from '#runtime/emitter'
import type { Application } from '#runtime/types'

export type ApplicationEvents = {
  openLink: [url: string]
  activate: []
}
type FolderName = Parameters<Application['folder']>[0]

/**
 * A command that the system runs by itself. It knows nothing of what a terminal has told the client, and another browser
 * could not read the profile.
 */
export function lastingCommand(command: readonly string[]): readonly string[] {
  const browser = process.env.KORVANE_CHROMIUM
  return browser ? ['/usr/bin/env', `KORVANE_CHROMIUM=${browser}`, ...command] : command
}

/** What every system has in common. */
export abstract class CommonApplication extends Emitter<ApplicationEvents> implements Application {
  constructor(protected readonly profile: string) {
    super()
  }

  folder(name: FolderName) {
    const home = homedir()
    const folders: Record<FolderName, string> = {
      userData: this.profile,
      downloads: join(home, 'Downloads'),
      desktop: join(home, 'Desktop'),
      documents: join(home, 'Documents'),
      home,
      temp: tmpdir(),
      exe: process.execPath,
    }
    return folders[name]
  }

  locale() {
    return systemLocale()
  }

  launch([program, ...args]: readonly string[], { mayWait = true } = {}) {
    if (!program) throw new Error('no program to launch')
    // Whoever sits at a terminal ends the client there, so this process waits for the new one.
    if (mayWait && process.stdout.isTTY) return void spawnSync(program, args, { stdio: 'inherit' })
    const child = spawn(program, args, { detached: true, stdio: 'ignore' })
    child.on('error', error => process.emitWarning(error))
    child.unref()
  }

  abstract registerScheme(scheme: string, command: readonly string[]): Promise<void>
  abstract loginItem(): ReturnType<Application['loginItem']>
  abstract setLoginItem(item: Parameters<Application['setLoginItem']>[0]): Promise<void>
  abstract setBadge(count: number): void

  mediaAccess(_what: string) {
    return 'granted'
  }
  openSystemSettings(_pane: string) {}
  bounce() {}
}
