import { existsSync } from 'node:fs'
import { basename, dirname, extname, join } from 'node:path'

// oxlint-disable-next-line no-control-regex
const forbidden = /[\\/:*?"<>|\u0000-\u001f]/g

/** One file's name: nothing in it can lead to another folder. */
export const plainFileName = (name: string): string => name.replace(forbidden, '_').replace(/^\.{0,2}$/, '_')

/** The path, or with "(1)", "(2)" … before the extension the first that nothing has yet. */
export function freePath(path: string, exists: (path: string) => boolean = existsSync): string {
  const folder = dirname(path)
  let candidate = join(folder, plainFileName(basename(path)))
  while (exists(candidate)) {
    const extension = extname(candidate)
    const stem = basename(candidate, extension)
    const numbered = /^(.*)\((\d+)\)$/s.exec(stem)
    const next = numbered ? `${numbered[1]}(${Number(numbered[2]) + 1})` : `${stem}(1)`
    candidate = join(folder, next + extension)
  }
  return candidate
}
