import { statSync } from 'node:fs'
import { sep } from 'node:path'

/** Whether a dialog for files begins in the path, and not beside it. */
export function isFolder(path: string): boolean {
  if (path.endsWith('/') || path.endsWith(sep)) return true
  try {
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}
