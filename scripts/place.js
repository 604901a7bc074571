// What is in the way of every command in this folder, and what to do about it.
import { accessSync, constants, readdirSync } from 'node:fs'
import { join } from 'node:path'

/** What every command may write, each with what lies right in it. */
const written = [
  '.cache',
  '.cache/builds',
  '.data',
  '.data/profile',
  '.data/profile/log',
  '.data/profile/Default',
]

function whyNotWritten(path) {
  try {
    accessSync(path, constants.W_OK)
    return undefined
  } catch ({ code }) {
    return code === 'ENOENT' ? undefined : code
  }
}

function list(folder) {
  try {
    return readdirSync(folder).map(name => join(folder, name))
  } catch {
    return []
  }
}

/** In a line for the user; nothing when all is well. */
export function findHindrance(root, folders = written) {
  if (/[#?]/.test(root))
    return `the client cannot be built below a folder with "#" or "?" in its name: ${root}`
  const paths = folders.map(name => join(root, name))
  for (const path of [root, ...paths, ...paths.flatMap(list)]) {
    const code = whyNotWritten(path)
    if (code === 'EROFS') return `${root} lies on a read-only disk: please copy it to another one`
    if (code) {
      return `${path} belongs to somebody else; all of it becomes yours by: sudo chown -R $(id -u) '${root}'`
    }
  }
  return undefined
}
