/*
 * Connects the pages' channels for windows, tabs and views to the shell's managers. Handlers find
 * their target by id or kind, act on it, and return a page id where the caller has to address the
 * result. A target that is gone is mostly passed over in silence; following the cursor and zooming
 * throw instead.
 */
import { BrowserType } from '#constant/browserKinds'
import type { Shell } from '#main/types'
import { followCursor } from '#main/windows/followCursor'
import { lastFocused } from '#main/windows/lastFocused'

/** Windows and tabs that pages make, find and bring forward. Pages and views are named by page id. */
export function registerBrowserChannels({
  router,
  runtime,
  windowManager,
  viewManager,
  sessions,
  getURL,
}: Shell) {
  router.handle('browser.createWindow', async (from, kind, nativeArgs, options) => {
    // The sender's id comes after the options, so a page cannot name another one as the source.
    const window = await windowManager.create(kind, nativeArgs, { ...options, fromWebContentsId: from.id })
    return window.webContents.id
  })
  router.handle('browser.closeWindow', (_from, { browserType, id }) => {
    // An id wins over a kind: with both given, only that one window closes, and an unknown id
    // closes none.
    if (id !== undefined) windowManager.fromId(id)?.close()
    else if (browserType !== undefined) windowManager.ofKind(browserType).forEach(window => window.close())
  })
  // 0 stands for no such window here, as in `getWidgetWebContentsId`.
  router.handle(
    'browser.getLastFocusedWindow',
    () => lastFocused(windowManager.get(BrowserType.TabBrowserWindow))?.webContents.id ?? 0,
  )
  router.handle('browser.setWindowFocus', async (_from, id) => {
    const window = windowManager.fromWebContentsId(id)
    if (!window || window.nativeWindow.focused) return
    // A minimised window is restored rather than shown.
    await (window.nativeWindow.state === 'minimized' ? window.nativeWindow.restore() : window.show())
  })
  router.handle('browser.startFollowCursor', (_from, windowId) => {
    const window = windowManager.fromId(windowId)
    if (!window) throw new Error(`there is no window ${windowId}`)
    const stop = followCursor(window, runtime.desktop.screens)
    // The stop message ends the following and its own listener, so each start is stopped once.
    // Closing the window removes the listener too.
    const end = router.on('window.stopFollowCusor', () => {
      stop()
      end()
    })
    window.nativeWindow.once('closed', end)
  })
  router.handle('browser.getWidgetWebContentsId', (_from, kind, bzid) => {
    const window = windowManager.ofKind(kind).find(widget => widget.bzid === bzid && !widget.isDestroyed())
    return window?.webContents.id ?? 0
  })
  router.handle('browser.openMainWindow', async () => {
    await windowManager.mainWindow?.show()
  })
  router.handle('browser.genURL', (_from, entry, location) => getURL(entry, location))
  router.handle('browser.markRedownload', (_from, { url, savePath } = {}) =>
    sessions.markRedownload(url, savePath),
  )
  router.handle('browser.zoomFactor', (from, id, { zoomFactor }) => {
    // Without an id the page zooms itself.
    const page = runtime.page(id ?? from.id)
    if (!page) throw new Error(`there is no page ${id}`)
    // Text such as '1.5' is accepted; 0 and anything that is no number become 1.
    page.setZoom(Number(zoomFactor) || 1)
  })
  router.on('browser.toggleDevTools', (_from, id) => {
    const page = runtime.page(id)
    if (page?.devToolsOpen) page.closeDevTools()
    else page?.openDevTools()
  })
  router.handle('browser.focusView', async (_from, id) => {
    const view = viewManager.fromWebContentsId(id)
    if (!view) return
    // The window comes up first, and then its page is told which tab to bring forward.
    await view.owner?.show()
    view.owner?.webContents.send('browser.showTab', id)
  })
}
