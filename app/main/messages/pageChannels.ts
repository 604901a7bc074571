import { BrowserType, kindRecord } from '#constant/browserKinds'
import type { BrowserInfo } from '#constant/records'
import type { Shell } from '#main/types'
import type { Page } from '#runtime/types'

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

/** What pages ask about themselves, their window and the pages of other windows. */
export function registerPageChannels(shell: Shell) {
  const { router, windowManager } = shell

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
}
