import { stat } from 'node:fs/promises'
import { sep } from 'node:path'

/** Whether a dialog for files begins in the path, and not beside it. A drive of the network may take long to answer. */
export async function isFolder(path: string): Promise<boolean> {
  if (path.endsWith('/') || path.endsWith(sep)) return true
  return (await stat(path).catch(() => undefined))?.isDirectory() ?? false
}
