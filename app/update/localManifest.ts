import { existsSync, readdirSync, statSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { digestOf } from '#main/update/digestOf'
import { type FileEntry, type GroupName, updateGroups } from '#main/update/manifest'

function filesBelow(resources: string, folder: string): string[] {
  const top = join(resources, folder)
  if (!existsSync(top)) return []
  return readdirSync(top, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => `/${relative(resources, join(entry.parentPath, entry.name)).split(sep).join('/')}`)
    .toSorted()
}

/** The group's files as they are installed. */
export async function installedFiles(
  resources: string,
  group: GroupName,
): Promise<Record<string, FileEntry>> {
  const { folders, files } = updateGroups[group]
  const single = files.filter(file => statSync(join(resources, file), { throwIfNoEntry: false })?.isFile())
  const found: Record<string, FileEntry> = {}
  for (const key of [...folders.flatMap(folder => filesBelow(resources, folder)), ...single]) {
    const path = join(resources, key)
    found[key] = { size: statSync(path).size, digest: await digestOf(path, 'sha256', 'hex') }
  }
  return found
}
