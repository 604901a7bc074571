import { existsSync, renameSync, unlinkSync } from 'node:fs'
import type { DatabaseLog } from './log'
import type { MemberId } from './resolveDatabaseAction'

/** Whatever the databases leave in their folder begins with it. */
export const databasePrefix = 'KWIMDB_'

const publicStages = ['production', 'private']

/** "KWIMDB_1001_zeq.db" for a public stage, "KWIMDB_1001_zeq_test.db" for another. */
export function databaseName(memberId: MemberId, stage: string) {
  const name = `${databasePrefix}${memberId ?? ''}_zeq${publicStages.includes(stage) ? '' : `_${stage}`}.db`
  if (/[\\/]|\.\./.test(name)) throw new Error(`no file name for a database: ${name}`)
  return name
}

interface MovedFile {
  from: string
  to: string | null
  unlinked?: true
}

/** Puts a damaged file and its side files out of the way, under their names with a time stamp, and returns the stamp. */
export function renameDatabaseFiles(filename: string, log: DatabaseLog) {
  const stamp = new Date().toISOString().replace(/[/:*?"<>|]/g, '-')
  const files = ['', '-wal', '-shm']
    .map(suffix => filename + suffix)
    .filter(path => existsSync(path))
    .map(path => moveAway(path, `${path}.${stamp}`, path !== filename, log))
  log.info('reconstruction renamed database files', { stamp, files })
  return stamp
}

/** A side file that cannot be renamed is deleted: the new file must not find it. */
function moveAway(from: string, to: string, isSideFile: boolean, log: DatabaseLog): MovedFile {
  try {
    renameSync(from, to)
    return { from, to }
  } catch (error) {
    log.error('reconstruction rename failed', from, error)
    if (!isSideFile) throw error
  }
  try {
    unlinkSync(from)
    return { from, to: null, unlinked: true }
  } catch (error) {
    log.error('reconstruction unlink sidecar failed', from, error)
    throw error
  }
}
