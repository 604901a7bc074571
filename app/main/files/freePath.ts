import { existsSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { nameToSave, nextName } from '#constant/fileNames'

/** The path, or with "(1)", "(2)" … before the extension the first that nothing has yet. */
export function freePath(path: string, exists: (path: string) => boolean = existsSync): string {
  const folder = dirname(path)
  let candidate = join(folder, nameToSave(basename(path)))
  while (exists(candidate)) candidate = join(folder, nextName(basename(candidate)))
  return candidate
}
