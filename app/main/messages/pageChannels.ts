import { BrowserType, kindRecord } from '#constant/browserKinds'
import { type BrowserInfo } from '#constant/records'
import { type Shell } from '#main/types'
import { type Page } from '#runtime/types'

/** What a page is, for itself: read before its code runs. */
export function browserInfo({ windowManager, viewManager }: Shell, page: Page): BrowserInfo {
  const window = windowManager.fromWebContentsId(page.id)
  const view = viewManager.fromWebContentsId(page.id)
  const wrapper = view ?? window
  return {
    browserMode: view ? (kindRecord(view.browserType)?.modes ?? 0) : (window?.browserMode ?? 0),
    browserType: wrapper?.browserType ?? BrowserType.BrelBaseWindow,
    webContentsId: page.id,
    ownerWebContentsId: window?.webContents.id ?? page.id,
    mainWebContentsId: windowManager.mainWindow?.webContents.id ?? 0,
    partition: page.session.partition,
    ...(view ? { ownerWindowId: window?.id } : { windowId: window?.id }),
  }
}

/** Channels about windows and pages that are no actions. */
export function registerPageChannels(shell: Shell) {
  const { router, windowManager, viewManager } = shell

  router.onSync('browser.getBrowserInfoWhenPreload', from => browserInfo(shell, from))
  router.handle('dataSync.getReceivers', (from, channel) =>
    windowManager
      .every()
      .filter(window => kindRecord(window.browserType)?.accepts.includes(channel))
      .map(window => window.webContents.id)
      .filter(id => id !== from.id),
  )
  router.handle('window.toggleMaximize', async from => {
    const native = windowManager.fromWebContentsId(from.id)?.nativeWindow
    await native?.setState(native.state === 'maximized' ? 'normal' : 'maximized')
  })
  router.handle('window.setFocus', async (_from, windowId) => {
    await windowManager.fromId(windowId)?.focus()
  })
  router.handle('browser.focusView', async (_from, id) => {
    const view = viewManager.fromWebContentsId(id)
    if (!view) return
    await windowManager.fromWebContentsId(id)?.show()
    view.webContents.focus()
  })
  router.handle(
    'browser.createWindow',
    async (from, kind, nativeArgs, options) =>
      (await windowManager.create(kind, nativeArgs, { ...options, fromWebContentsId: from.id })).webContents
        .id,
  )
  router.handle('browser.closeWindow', (_from, { browserType, id }) => {
    if (Number.isInteger(id)) windowManager.fromId(id!)?.close()
    else if (Number.isInteger(browserType))
      windowManager.ofKind(browserType!).forEach(window => window.close())
  })
  router.handle('browser.getLastFocusedWindow', () => {
    const [latest] = windowManager
      .get(BrowserType.TabBrowserWindow)
      .toSorted((a, b) => b.lastFocusedTime - a.lastFocusedTime)
    return latest?.webContents.id ?? 0
  })
  router.handle('browser.setWindowFocus', async (_from, id) => {
    const native = windowManager.fromWebContentsId(id)?.nativeWindow
    if (!native || native.focused) return
    await (native.state === 'minimized' ? native.setState('normal') : native.show())
  })
  router.handle('browser.getWidgetWebContentsId', (_from, kind, bzid) => {
    const window = windowManager.ofKind(kind).find(widget => widget.bzid === bzid && !widget.isDestroyed())
    return window?.webContents.id ?? 0
  })
  router.handle('browser.openMainWindow', async () => {
    await windowManager.mainWindow?.show()
  })
  router.handle('browser.genURL', (_from, entry, location) => shell.getURL(entry, location))
  router.handle('browser.markRedownload', (_from, { url, savePath } = {}) =>
    shell.sessions.markRedownload(url, savePath),
  )
  router.handle('browser.zoomFactor', (_from, id, { zoomFactor }) => {
    const page = shell.runtime.page(id)
    if (!page) throw new Error(`there is no page ${id}`)
    page.setZoom(Number(zoomFactor) || 1)
  })
}
