import { Readable } from 'node:stream'
import { signerOf } from '#runtime/desktop/openpgp'

/** What lies in each group, below the resources folder. */
export const updateGroups = {
  updater: { folders: ['/app/update/'], files: [] as string[] },
  main: { folders: ['/app/main/', '/app/assets/'], files: ['/app/process.env'] },
  preload: { folders: ['/app/preload/'], files: ['/app/package.json'] },
  renderers: { folders: ['/app/renderer/'], files: [] as string[] },
}
export type GroupName = keyof typeof updateGroups
export const groupNames = Object.keys(updateGroups) as GroupName[]

export interface FileEntry {
  /** In bytes. */
  size: number
  /** SHA-256 in hexadecimal digits. */
  digest: string
}

/** Every file of a release, by its path below the resources folder. */
export type UpdateManifest = {
  version: string
  buildVersion: number | string
  /** The oldest client that may take the files alone. */
  supportRange?: string
  /** When it was made: no two have the same. */
  dateTime: string
  /** Below it lie the files of all systems. */
  publicPath?: string
  signature?: string
} & Record<GroupName, { size: number; files: Record<string, FileEntry> }>

/** A path that leads out of its group's folders is nobody's. */
export function belongsTo(group: GroupName, key: string): boolean {
  const { folders, files } = updateGroups[group]
  if (files.includes(key)) return true
  const isPlain =
    !/[\\:\0]/.test(key) &&
    key
      .split('/')
      .slice(1)
      .every(part => part && part !== '.' && part !== '..')
  return isPlain && folders.some(folder => key.startsWith(folder))
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null

function isManifest(value: unknown): value is UpdateManifest {
  if (!isRecord(value) || typeof value.dateTime !== 'string' || typeof value.version !== 'string')
    return false
  return groupNames.every(name => {
    const group = value[name]
    return (
      isRecord(group) && isRecord(group.files) && Object.keys(group.files).every(key => belongsTo(name, key))
    )
  })
}

/** The manifest, when the client's own publisher has signed it and it names none but the client's files. */
export async function readManifest(
  value: unknown,
  publisherKey: string,
): Promise<UpdateManifest | undefined> {
  if (!publisherKey || !isManifest(value)) return
  const { signature, ...signed } = value
  if (typeof signature !== 'string') return
  const content = Readable.from([Buffer.from(JSON.stringify(signed))])
  return (await signerOf(content, signature, publisherKey)) === publisherKey ? value : undefined
}
