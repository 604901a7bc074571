import { plainAddress } from '#main/links/plainAddress'
import { openExternalSafe } from '#main/openExternal'
import type { Shell } from '#main/types'
import { injectTheme } from '#main/windows/theme'

/** What the strip's buttons do to the page of a tab, and what it asks about it. */
export function registerNavigation(shell: Shell) {
  const { router, runtime, windowManager, viewManager } = shell
  const { logger } = shell.loggers
  const pageOf = (id: number) => {
    const page = viewManager.fromWebContentsId(id)?.webContents
    return page?.closed ? undefined : page
  }

  router.handle('browser.refreshView', (_from, id) => pageOf(id)?.reload())
  router.handle('browser.goBack', (_from, id) => pageOf(id)?.back())
  router.handle('browser.goForward', (_from, id) => pageOf(id)?.forward())
  router.handle('browser.getURL', (_from, id) => pageOf(id)?.url)
  router.handle('browser.copyURL', async (_from, id) => {
    const text = pageOf(id)?.url
    if (text) await runtime.desktop.clipboard.write({ text: plainAddress(shell, text) })
  })

  router.handle('browser.loadURL', (_from, id, url) => {
    const view = viewManager.fromWebContentsId(id)
    if (!view) throw new Error(`there is no view ${id}`)
    view.entry = url
    void view.loadURL()
  })
  router.handle('browser.redirect', async (from, { webContentsId, url }) => {
    const window = windowManager.fromWebContentsId(from.id)
    const page = pageOf(webContentsId)
    if (!window || !page) return
    await window.focus()
    await page.load(url).catch((err: unknown) => logger.error('browser.redirect 报错', { err }))
  })

  router.handle('browser.openSystemBrowser', async (_from, { url, webContentsId }) => {
    const address = url ?? (webContentsId === undefined ? undefined : pageOf(webContentsId)?.url)
    if (!address) return undefined
    const { ok, via } = await openExternalSafe(shell, address)
    if (!ok) logger.error('在默认浏览器打开网页出错', { via })
    return { via }
  })

  router.handle('browser.injectTheme', async (_from, id, url) => {
    const page = pageOf(id)
    await (page && injectTheme(page, url))?.catch((err: unknown) =>
      logger.error('浏览器切换皮肤失败', { err }),
    )
  })
}
