import { createHash } from 'node:crypto'
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'

/** The browser's name for the client's own pages among the partitions. */
const ownPages = 'def'

const isPartition = (name: string) => name === ownPages || /^[0-9A-F]{12}$/.test(name)

/**
 * Each partition has its folder below one that stands for the client. That one is named by a digest, in which a "/"
 * may stand: then it is a folder within a folder.
 */
function partitions(folder: string): { name: string; path: string }[] {
  if (!existsSync(folder)) return []
  const folders = readdirSync(folder, { withFileTypes: true }).filter(entry => entry.isDirectory())
  return folders.flatMap(({ name }) => {
    const path = join(folder, name)
    return isPartition(name) ? [{ name, path }] : partitions(path)
  })
}
const partitionsOf = (profile: string) => partitions(join(profile, 'Default/Storage/ext'))

function nameOf(partition: string) {
  const digest = createHash('sha256')
    .update(partition.replace(/^persist:/, ''))
    .digest('hex')
  return digest.slice(0, 12).toUpperCase()
}

/** Where 'persist:work' keeps its cookies, caches and stored data. Nothing when it was never used. */
export const partitionFolder = (profile: string, partition: string): string | undefined =>
  partitionsOf(profile).find(({ name }) => name === nameOf(partition))?.path

/** Those of web pages, but for the given partitions: the browser holds the files of each that this run has used. */
export function otherFolders(profile: string, partitions: Iterable<string>): string[] {
  const left = new Set([ownPages, ...Array.from(partitions, nameOf)])
  return partitionsOf(profile)
    .filter(({ name }) => !left.has(name))
    .map(({ path }) => path)
}

const cookies = 'Cookies'
export const cookieFile = (profile: string, partition: string): string =>
  join(partitionFolder(profile, partition) ?? profile, cookies)
export const cookieFiles = (profile: string): string[] =>
  [join(profile, 'Default'), ...partitionsOf(profile).map(({ path }) => path)]
    .map(folder => join(folder, cookies))
    .filter(file => existsSync(file))

/** What the browser can do without: its caches, and everything of the web pages. Only while it does not run. */
export function clearableFolders(profile: string): string[] {
  const found = partitionsOf(profile)
  const own = found.filter(({ name }) => name === ownPages)
  return [
    ...found.filter(({ name }) => name !== ownPages).map(({ path }) => path),
    ...[join(profile, 'Default'), ...own.map(({ path }) => path)].flatMap(folder => [
      join(folder, 'Cache'),
      join(folder, 'Code Cache'),
    ]),
  ]
}

/** By itself the browser would mix its dumps with those of the user's own browser. */
export const crashPlace = (profile: string): string => join(profile, 'crashes')

/** Where it leaves a dump (`.dmp`) of each process that crashed: Windows has a name of its own for that. */
export const crashFolder = (profile: string): string | undefined =>
  ['pending', 'reports'].map(name => join(crashPlace(profile), name)).find(folder => existsSync(folder))
