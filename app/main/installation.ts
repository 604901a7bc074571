import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

export interface Installation {
  /** The application folder: the source tree, or "app" of the resources folder. */
  root: string
  resources: string
  isPackaged: boolean
  version: string
  buildVersion: number
}

/** Sources and the built shell lie equally deep below the application folder. */
const here = join(import.meta.dirname, '../..')

export function findInstallation(root = here): Installation {
  const description = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')) as {
    version?: string
    build?: number
  }
  const isPackaged = !existsSync(join(root, 'app/main'))
  return {
    root,
    resources: isPackaged ? dirname(root) : (process.env.RESOURCES_PATH ?? root),
    isPackaged,
    version: description.version ?? '7.5.0',
    buildVersion: description.build ?? 1,
  }
}
