import { existsSync, readFileSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { cleanCacheFlag } from '#constant/fileNames'
import { writeWhole } from '#main/files/writeWhole'
import type { Logger } from '#main/types'
import { updateFiles } from '#main/update/updateFs'
import { clearableFolders, partitionFolder } from '#runtime/browser/storage'

/** Web applications of the workbench begin each run signed out, with the data that they stored. */
const workPartition = 'persist:work'
const keptOfWork = ['Local Storage', 'IndexedDB']

/** Only a clearing needs the databases' program, and every start waits for this one. */
async function clearMembers(userData: string, logger: Logger) {
  const folder = join(userData, 'sqlite')
  if (!existsSync(folder)) return
  const { clearDatabases } = await import('#main/database/clearDatabases')
  const tell =
    (level: 'debug' | 'info' | 'error') =>
    (...parts: unknown[]) =>
      logger[level]('清理缓存', ...parts)
  clearDatabases(folder, { debug: tell('debug'), info: tell('info'), error: tell('error') })
}

const remove = (path: string) => rm(path, { recursive: true, force: true })

async function clearWork(userData: string) {
  const folder = partitionFolder(userData, workPartition)
  if (!folder) return
  for (const name of await readdir(folder)) if (!keptOfWork.includes(name)) await remove(join(folder, name))
}

/**
 * Before the browser starts, for it holds the files. Where a page has asked for it, all goes that comes back by itself:
 * the members' local data but for `keptTables`, caches, web pages' storage. What the client's own pages store stays.
 */
export async function clearCaches(userData: string, version: string, logger: Logger) {
  try {
    if (existsSync(join(userData, cleanCacheFlag))) {
      for (const path of clearableFolders(userData)) await remove(path)
      for (const path of [...updateFiles(userData), join(userData, 'light-app/app-resource')])
        await remove(path)
      await clearMembers(userData, logger)
      // Last: a clearing that was interrupted is done again.
      await remove(join(userData, cleanCacheFlag))
    } else await clearWork(userData)
    const file = join(userData, 'version')
    if (!existsSync(file) || readFileSync(file, 'utf8') !== version) await writeWhole(file, version)
  } catch (err) {
    logger.error('清理缓存异常', { err })
  }
}
