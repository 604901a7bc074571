import type { ScannedPath } from '#constant/channels/files'
import { isHiddenFile } from '#constant/fileNames'
import { askShell } from '#common/shell'
import { baseName, inFolder } from '#web/shared/local-files/scanLocalPaths'

export interface FoundItem extends ScannedPath {
  path: string
  name: string
}

export interface FolderScan {
  /** By their paths; a folder comes before what lies in it. */
  items: Map<string, FoundItem>
  /** Nobody knows what lies at these paths. */
  closed: string[]
}

/** The system itself says that there is nothing. */
export const isGone = ({ kind, isUnreadable }: FoundItem) => kind === 'none' && !isUnreadable

/** Paths in one question, so that the shell has time for others. */
const portion = 500

/** What lies at these paths; links count as other things. */
export async function scanPaths(paths: readonly string[]): Promise<FoundItem[]> {
  const items: FoundItem[] = []
  for (let start = 0; start < paths.length; start += portion) {
    const asked = paths.slice(start, start + portion)
    const found = await askShell('fs-scan', asked, { entersLinks: false })
    items.push(...asked.map((path, at) => ({ ...found[at]!, path, name: baseName(path) })))
  }
  return items
}

/** A path of the disk with all that lies below it. */
export async function scanFolder(top: string): Promise<FolderScan> {
  const items: FolderScan['items'] = new Map()
  const closed: string[] = []
  for (let level = [top]; level.length;) {
    const next: string[] = []
    for (const item of await scanPaths(level)) {
      const { path, kind, names } = item
      if (item.isUnreadable || (kind === 'folder' && !names)) closed.push(path)
      if (kind !== 'folder' && kind !== 'file') continue
      items.set(path, item)
      for (const name of names ?? []) if (!isHiddenFile(name)) next.push(inFolder(path, name))
    }
    level = next
  }
  return { items, closed }
}
