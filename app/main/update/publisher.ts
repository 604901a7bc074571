import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isMac, isWin } from '#main/platform'
import type { Logger } from '#main/types'

/** Who signs this client's releases. What the installation does not name is empty. */
export interface Publisher {
  /** The name in the certificate. */
  windows: string
  /** The team. */
  macos: string
  /** An OpenPGP key in its armour. It signs the packages for Linux, and what changes between releases on every system. */
  key: string
}

const nobody: Publisher = { windows: '', macos: '', key: '' }

/** It lies with the installation, out of reach of whoever takes over the service that offers the updates. */
export function readPublisher(folder: string, log: Logger): Publisher {
  const file = join(folder, 'publisher.json')
  try {
    return { ...nobody, ...(JSON.parse(readFileSync(file, 'utf8')) as Partial<Publisher>) }
  } catch (error) {
    log.warn('没有可用的发布者信息，无法校验更新', { file, error })
    return nobody
  }
}

/** By which of them installers are known here. */
export const ownName = ({ windows, macos, key }: Publisher) => (isWin ? windows : isMac ? macos : key)
