import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/**
 * Where the client's files lie. The build makes the folders main (the shell), update (what replaces its files),
 * preload and renderer: under development below the source tree, where `dist` leads to the newest ones. A packaged
 * client has them in "app" of its resources folder, beside package.json, assets and node_modules.
 */
export interface Installation {
  /** The application folder: the source tree, or "app" of the resources folder. */
  root: string
  /** Holds the four built folders. */
  built: string
  resources: string
  isPackaged: boolean
  version: string
  buildVersion: number
}

/** Of the running code, built or not. */
const above = join(import.meta.dirname, '..')

/** A build lies some folders deep in the source tree. */
const rootAbove = (folder: string): string =>
  existsSync(join(folder, 'package.json')) ? folder : rootAbove(dirname(folder))

export function findInstallation(): Installation {
  const root = rootAbove(above)
  const isPackaged = root === above
  const isBuilt = existsSync(join(above, 'preload/own.js'))
  const description = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')) as {
    version?: string
    build?: number
  }
  return {
    root,
    built: isBuilt ? above : join(root, 'dist'),
    resources: isPackaged ? dirname(root) : (process.env.RESOURCES_PATH ?? root),
    isPackaged,
    version: description.version ?? '7.5.0',
    buildVersion: description.build ?? 1,
  }
}
