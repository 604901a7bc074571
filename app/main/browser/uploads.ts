/*
 * Gathers files from a folder and hands them to toZORP, for three router calls: the client's logs,
 * its databases and the meeting logs. The calls differ only in folder and filter, and share
 * upload, which gets the full paths from listFiles and answers false when there are none. A folder
 * that cannot be read is logged and counts as empty.
 */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { appModelId } from '#constant/product'
import { stageSettings } from '#constant/deploymentSettings'
import { toZORP } from '#main/diagnostics/uploadFiles'
import { isMac } from '#main/platform'
import type { Logger, Shell } from '#main/types'

interface ListOptions {
  recursive?: boolean
  filter?: (name: string) => boolean
}

async function listFiles(
  folder: string,
  { recursive = false, filter = () => true }: ListOptions,
  logger: Logger,
): Promise<string[]> {
  try {
    const entries = await readdir(folder, { recursive, withFileTypes: true })
    // In a recursive listing parentPath is the subfolder that holds the entry; joined to the top
    // folder instead, such files would get paths that do not exist.
    return entries
      .filter(entry => entry.isFile() && filter(entry.name))
      .map(entry => join(entry.parentPath, entry.name))
  } catch (err) {
    logger.error('读取目录失败', { dir: folder, err })
    return []
  }
}

/** Sends the client's logs and databases to whoever looks after them. */
export function registerUploads(shell: Shell) {
  const { router, runtime, ctx, deployment } = shell
  const { logger } = shell.loggers
  const { application } = runtime.desktop

  async function upload(folder: string, options: ListOptions, source: string) {
    const files = await listFiles(folder, options, logger)
    if (files.length) {
      return toZORP(files, folder, source, {
        address: stageSettings(deployment, ctx.pcStage).logUploadUrl,
        logger,
        fetch: shell.netProxy.fetch,
      })
    }
    logger.info('没有可上传的文件', { dir: folder })
    return false
  }
  const meetingLogs = () =>
    isMac
      ? join(application.folder('home'), 'Library/Containers', appModelId, 'Data/Library/Global/Logs')
      : join(application.folder('userData'), 'log', 'Global', 'Logs')

  // Takes main.log and main.log.1, but not main.log.2, and only from the folder itself.
  router.handle('browser.uploadLogs', (_from, source) =>
    upload(ctx.logPath, { filter: name => /\.log(\.1)?$/.test(name) }, source),
  )
  router.handle('browser.uploadSqlite', (_from, source) =>
    upload(join(application.folder('userData'), 'sqlite'), { recursive: true }, source),
  )
  router.handle('browser.uploadTencentLogs', (_from, source) =>
    upload(meetingLogs(), { recursive: true }, source),
  )
}
