import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { writeWhole } from '#main/files/writeWhole'
import { type Logger } from '#main/types'

const flag = 'cleanCacheFlag'
/** Everything that comes back by itself, the browser's folders among it. The flag goes last: an interrupted clearing is repeated. */
const cleared = [
  'sqlite',
  'update',
  'Preferences_',
  'light-app',
  'Default/Cache',
  'Default/Code Cache',
  'Default/Storage/ext',
  flag,
]

/** Before the browser starts, for nobody may hold the files. */
export async function clearCaches(userData: string, version: string, logger: Logger) {
  try {
    if (existsSync(join(userData, flag))) {
      for (const name of cleared) await rm(join(userData, name), { recursive: true, force: true })
    }
    await writeWhole(join(userData, 'version'), version)
  } catch (err) {
    logger.error('清理缓存异常', { err })
  }
}
