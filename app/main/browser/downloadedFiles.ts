import { existsSync } from 'node:fs'
import { errorText } from '#constant/errorText'
import type { Shell } from '#main/types'

type Parts = Pick<Shell, 'router' | 'runtime' | 'sessions' | 'viewManager' | 'loggers'>

/** What the list of downloads does with its files. */
export function registerDownloadedFiles({ router, runtime, sessions, viewManager, loggers }: Parts) {
  const { files, clipboard } = runtime.desktop

  router.handle('browser.downloadURL', (from, view, url) => {
    if (!url) return
    const page = viewManager.fromWebContentsId(view)?.webContents
    const asked = page && !page.closed ? page : from
    asked.download(url)
  })
  router.handle('browser.getDownloads', (_from, ids) => sessions.downloadStates(ids))
  router.handle('browser.checkDownloadFilesExist', (_from, paths = []) =>
    Object.fromEntries(paths.map(path => [path, path !== '' && existsSync(path)])),
  )
  router.handle('browser.openDownloadedFile', async (_from, path) => {
    if (!path || !existsSync(path)) return { ok: false, missing: true }
    try {
      await files.open(path)
      return { ok: true }
    } catch (error) {
      loggers.logger.error('打开下载文件失败', { filePath: path, error })
      return { ok: false, error: errorText(error) }
    }
  })
  router.handle('browser.showItemInFolder', (_from, path) => files.showInFolder(path))
  router.handle('browser.copyText', async (_from, text) => {
    if (text) await clipboard.write({ text: String(text) })
  })
}
