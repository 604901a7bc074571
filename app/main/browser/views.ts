/*
 * Answers the calls by which pages make, show, list, picture and close the views over a window.
 * Views go by the id of their page, and viewOf gives none once that page has closed, so late calls
 * do nothing. Placing is left to attach, and taking down to closeView. Whether a page may go is a
 * question of its own, put to closing: browser.closeView does not ask it.
 */
import { BrowserType } from '#constant/browserKinds'
import { attach, closeIfEmpty, closeView, isTabView, viewsOf } from '#main/browser/tabs'
import type { ClosingTabs } from '#main/browser/closingTabs'
import type { Bounds } from '#constant/records'
import type { BrelView, Shell } from '#main/types'
import type { Page } from '#runtime/types'

const pictureSize = { width: 200, height: 120 }

/** Views over a window: made, shown and closed by the window's page, and by pages that belong to them. */
export function registerViews(shell: Shell, closing: ClosingTabs) {
  const { router, runtime, windowManager, viewManager } = shell
  const viewOf = (id: number): BrelView | undefined => {
    const view = viewManager.fromWebContentsId(id)
    return view?.webContents.closed ? undefined : view
  }
  const windowOf = (from: Page) => windowManager.fromWebContentsId(from.id)

  router.handle('browser.createView', async (from, kind, nativeArgs, options) => {
    const view = await viewManager.create(kind, nativeArgs, { ...options, ownerBrelWindow: windowOf(from) })
    return view.id
  })

  router.handle('browser.mayCloseView', (_from, id) => {
    const view = viewOf(id)
    // A view that is gone has nothing left to lose, so it may always close.
    return !view || closing.mayClose(view)
  })
  router.handle('browser.mayCloseAll', async () => {
    for (const window of windowManager.ofKind(BrowserType.TabBrowserWindow)) {
      // The windows are asked one after the other, and the first refusal ends it, so the user gets
      // no further questions.
      if (!(await closing.mayCloseAll(window))) return false
    }
    return true
  })
  // Without an id the caller means itself, which lets a page in a view close its own view.
  router.handle('browser.closeView', (from, id = from.id) => {
    const view = viewOf(id)
    const window = view?.owner
    if (!view || !window || window.isDestroyed()) return
    closeView(window, view)
    closeIfEmpty(window)
  })

  router.handle('browser.showView', async (from, id, { offset = {}, size, focus = true }) => {
    const window = windowOf(from)
    const view = viewOf(id)
    if (!window || !view) return undefined
    const { x = 0, y = 0, width = 0, height = 0, centerX = false, centerY = false } = offset
    const outer = window.getBounds()
    // Without a size the view takes the window's, and the offset's width and height are added to
    // it: 768 and -68 give 700.
    const [ownWidth, ownHeight] = size ?? [outer.width, outer.height]
    const bounds: Bounds = {
      x: centerX ? Math.floor((outer.width - ownWidth) / 2) : x,
      y: centerY ? Math.floor((outer.height - ownHeight) / 2) : y,
      width: Math.floor(ownWidth + width),
      height: Math.floor(ownHeight + height),
    }
    view.lastFocusedBounds = bounds
    // Has to be set before attach, which lays out the visible tab with the latest time.
    view.lastFocusedTime = performance.now()
    await attach(shell, window, view, bounds)
    // it went with its last tab, which had opened this one
    if (focus === true && isTabView(view) && !window.nativeWindow.visible) await window.show()
    // 'kept' moves the keyboard into the view only if the window has it already, true takes it in
    // any case, and false leaves it where it is.
    if (focus === 'kept' ? window.nativeWindow.focused : focus) {
      await window.focus()
      view.webContents.focus()
    }
    const { canGoBack, canGoForward } = view.webContents
    return { canGoBack, canGoForward }
  })

  router.handle('browser.getTabs', from => {
    const window = windowOf(from)
    // A caller that has no window of its own gets an empty list, not an error.
    const tabs = window ? viewsOf(shell, window).filter(isTabView) : []
    return tabs.map(({ id, webContents: { title, url }, nativeView, metaData }) => ({
      webContentsId: id,
      title,
      url,
      isShown: nativeView.visible,
      request: metaData.request ?? {},
    }))
  })

  router.handle('browser.snapshot', async (_from, id) => {
    const view = viewOf(id)
    // The browser draws nothing that cannot be seen.
    const window = view?.owner?.nativeWindow
    // A picture of a part of the window, as an own page is one, leaves the window showing that part alone.
    if (view?.webContents.kind === 'own') return undefined
    if (!view?.nativeView.visible || !window?.visible || window.state === 'minimized') return undefined
    const picture = await runtime.images.convert(await view.webContents.capture(), pictureSize)
    return `data:image/png;base64,${Buffer.from(picture).toString('base64')}`
  })
}
