import { createHash } from 'node:crypto'
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'

/** The browser's name for the client's own pages among the partitions. */
const ownPages = 'def'

/** Each partition has its folder below one that stands for the client. */
function partitions(profile: string) {
  const clients = join(profile, 'Default/Storage/ext')
  if (!existsSync(clients)) return []
  return readdirSync(clients).flatMap(client =>
    readdirSync(join(clients, client)).map(name => ({ name, path: join(clients, client, name) })),
  )
}

/** Where 'persist:work' keeps its cookies, caches and stored data. Nothing when it was never used. */
export function partitionFolder(profile: string, partition: string): string | undefined {
  const digest = createHash('sha256')
    .update(partition.replace(/^persist:/, ''))
    .digest('hex')
  const name = digest.slice(0, 12).toUpperCase()
  return partitions(profile).find(found => found.name === name)?.path
}

/** What the browser can do without: its caches, and everything of the web pages. Only while it does not run. */
export function clearableFolders(profile: string): string[] {
  const found = partitions(profile)
  const own = found.filter(({ name }) => name === ownPages)
  return [
    ...found.filter(({ name }) => name !== ownPages).map(({ path }) => path),
    ...[join(profile, 'Default'), ...own.map(({ path }) => path)].flatMap(folder => [
      join(folder, 'Cache'),
      join(folder, 'Code Cache'),
    ]),
  ]
}

/** Where the browser leaves a dump (`.dmp`, with its `.meta`) of each process that crashed. */
export function crashFolder(profile: string): string | undefined {
  const config = join(profile, 'config')
  if (!existsSync(config)) return undefined
  return readdirSync(config)
    .map(brand => join(config, brand, 'Crash Reports/pending'))
    .find(folder => existsSync(folder))
}
