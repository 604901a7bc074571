import {
  chmodSync,
  copyFileSync as copy,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import type { Logger } from '#main/types'

/** All that an update keeps until it is through. */
export const updateFiles = (userData: string): string[] =>
  ['compare.json', 'update.json', 'resources', 'backup'].map(name => join(userData, 'update', name))

/** Names an update that is to be finished at the next start. */
export const tempUpdateFile = (userData: string): string => join(userData, 'update/update.json')

/** Files of an update. A failure goes into the update log and never to the caller. */
export function createUpdateFs(log: Logger) {
  function attempt<Result>(failure: string, path: string, run: () => Result): Result | undefined {
    try {
      return run()
    } catch (error) {
      log.error(failure, { path, error })
      return undefined
    }
  }

  return {
    /** The target is the old file or the new one, whatever happens meanwhile, and runs if it did before. */
    copyFileSync: (source: string, target: string): boolean =>
      attempt('复制并替换文件失败', target, () => {
        const draft = `${target}.new`
        mkdirSync(dirname(target), { recursive: true })
        try {
          copy(source, draft)
          if (existsSync(target)) chmodSync(draft, statSync(target).mode)
          renameSync(draft, target)
        } finally {
          rmSync(draft, { force: true })
        }
        return true
      }) ?? false,

    /** Null for a file that is not there, nothing for one that cannot be read. */
    readJsonSync: (path: string): unknown =>
      existsSync(path)
        ? attempt('读取文件失败', path, () => JSON.parse(readFileSync(path, 'utf8')) as unknown)
        : null,

    writeJsonSync: (path: string, value: unknown): void =>
      attempt('写入文件失败', path, () => {
        mkdirSync(dirname(path), { recursive: true })
        writeFileSync(`${path}.new`, JSON.stringify(value, null, 2))
        renameSync(`${path}.new`, path)
      }),

    /** Whether there was one, and it is gone. */
    unlinkSync: (path: string): boolean =>
      attempt('删除多余的旧文件失败', path, () => {
        if (!existsSync(path)) return false
        rmSync(path)
        log.info('删除文件成功', { path })
        return true
      }) ?? false,
  }
}
export type UpdateFs = ReturnType<typeof createUpdateFs>
