import { readdir, stat } from 'node:fs/promises'
import { type ScannedPath } from '#constant/channels/files'

const nothing: ScannedPath = { kind: 'none', size: 0, uniqueId: '' }

/** File numbers of some systems are longer than a plain number holds. */
export async function scan(path: string): Promise<ScannedPath> {
  const status = await stat(path, { bigint: true }).catch(() => undefined)
  if (!status) return nothing
  const uniqueId = `${status.dev}-${status.ino}`
  if (!status.isDirectory()) {
    return { kind: status.isFile() ? 'file' : 'other', size: Number(status.size), uniqueId }
  }
  return { kind: 'folder', size: 0, uniqueId, names: await readdir(path).catch(() => undefined) }
}
