import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { extname, join } from 'node:path'
import { BrowserType, kindOf } from '#constant/browserKinds'
import { nameToSave } from '#constant/fileNames'
import type { DownloadItem, PageDownload } from '#constant/records'
import { freePath } from '#main/files/freePath'
import { lastFocused } from '#main/windows/lastFocused'
import type { Redownloads } from '#main/sessions/redownload'
import type { BrelWindow, Shell } from '#main/types'
import type { Download } from '#runtime/types'

type Parts = Pick<Shell, 'runtime' | 'bus' | 'ctx' | 'windowManager' | 'viewManager' | 'loggers'>

/** Of the browser's downloads so many can be asked about. */
const mostRemembered = 200

/** Where a download goes and who hears of it depends on the page that began it. */
export function createDownloads(shell: Parts, redownloads: Redownloads, now: () => number = Date.now) {
  const { desktop } = shell.runtime
  /** Windows whose last request was for a quiet download. */
  const quiet = new WeakSet<BrelWindow>()
  /** Places that quiet downloads take when they are complete. */
  const promised = new Set<string>()
  /** The browser's downloads of this run, with the member who began them. Their windows may close before they end. */
  const ofBrowser = new Map<string, { member: unknown; item(): DownloadItem }>()
  const member = () => shell.ctx.userInfo?.member_id
  const isBrowser = ({ browserType }: BrelWindow) => kindOf(browserType) === BrowserType.TabBrowserWindow

  /** Asks the user; closing the dialog ends the download. */
  async function askWhere(download: Download, window: BrelWindow | undefined) {
    // One that never began ends in the same moment.
    await Promise.resolve()
    if (download.state !== 'progressing') return
    const name = nameToSave(download.name)
    const extension = extname(name).slice(1) || name
    const path = await desktop.dialogs.save({
      defaultPath: join(desktop.application.folder('downloads'), name),
      filters: [{ name, extensions: [extension] }],
      parent: window?.nativeWindow,
    })
    // the dialog has asked about what is there already
    if (path) download.saveTo(path, { replaces: existsSync(path) })
    else await download.cancel()
  }
  const place = (download: Download, window: BrelWindow | undefined) =>
    void askWhere(download, window).catch((error: unknown) => {
      shell.loggers.logger.error('下载保存失败', { name: download.name, error })
      void download.cancel()
    })

  /** For windows that list their downloads. */
  function listed(download: Download, window: BrelWindow | undefined) {
    const id = randomUUID()
    const time = now()
    const item = (): DownloadItem => ({
      id,
      name: download.name,
      url: download.url,
      state: download.state,
      time,
      total: download.total,
      received: download.received,
      mime: download.mime,
      savePath: download.savePath,
    })
    const startedBy = member()
    if (window && isBrowser(window)) {
      ofBrowser.set(id, { member: startedBy, item })
      if (ofBrowser.size > mostRemembered) ofBrowser.delete([...ofBrowser.keys()][0]!)
    }
    /** All windows of the browser show one list, so another one takes the place of one that has closed. */
    const hearer = () => {
      if (!window?.isDestroyed()) return window
      const isSameMember = ofBrowser.has(id) && member() === startedBy
      return isSameMember ? lastFocused(shell.windowManager.get(BrowserType.TabBrowserWindow)) : undefined
    }
    const tell = (channel: string) => void hearer()?.webContents.send(channel, item())
    download.on('progress', () => {
      if (download.state === 'interrupted')
        shell.loggers.logger.info('下载中断但可恢复', { id, name: download.name })
      else if (download.paused) shell.loggers.logger.info('下载已暂停', { id, name: download.name })
      else tell('browser.download.updated')
    })
    download.once('done', () => tell('browser.download.done'))
  }

  function saveQuietly(download: Download) {
    const wanted = join(desktop.application.folder('downloads'), nameToSave(download.name))
    const path = freePath(wanted, each => promised.has(each) || existsSync(each))
    promised.add(path)
    download.once('done', () => promised.delete(path))
    download.saveTo(path)
  }

  function redownloaded(download: Download) {
    const path = redownloads.consume(download.chain)
    if (path) download.saveTo(path)
    return path !== undefined
  }

  /** For pages that asked for a file: they hear of it as events. */
  function reported(download: Download, window: BrelWindow) {
    const record = (): PageDownload => ({
      name: download.name,
      remote: download.chain[0] ?? download.url,
      mime: download.mime,
      totalBytes: download.total,
      state: download.state,
      savePath: download.savePath,
    })
    download.on('progress', () => shell.bus.emitToWin('updated', record(), window))
    download.once('done', () => shell.bus.emitToWin('done', record(), window))
  }

  return {
    /** How the member's own downloads stand, whichever window they began in. */
    states: (ids: readonly string[]): DownloadItem[] =>
      ids.flatMap(id => {
        const known = ofBrowser.get(id)
        return known?.member === member() && known ? [known.item()] : []
      }),

    setQuiet(window: BrelWindow, isQuiet: boolean) {
      if (isQuiet) quiet.add(window)
      else quiet.delete(window)
    },

    take(download: Download) {
      const page = download.page?.kind === 'guest' ? download.page.host : download.page
      const window = page && shell.windowManager.fromWebContentsId(page.id)
      const view = page && shell.viewManager.fromWebContentsId(page.id)
      if (view || !window || isBrowser(window)) {
        // A tab that was opened for the download alone has nothing to show.
        if (view && window) window.webContents.send('browser.removeDownloadTab', view.id)
        listed(download, window)
        if (!redownloaded(download)) place(download, window)
      } else if (kindOf(window.browserType) === BrowserType.ImageWindow) {
        listed(download, window)
        place(download, window)
      } else {
        reported(download, window)
        if (quiet.has(window)) saveQuietly(download)
        else place(download, window)
      }
    },
  }
}
