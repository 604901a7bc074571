/*
 * Registers two calls that carry a tab to another window, one that exists or one made for it. Both
 * detach the tab from its old window before attach lays it over the new one. They answer with the
 * id of the target's page, or with 0 when nothing was moved.
 */
import { BrowserType } from '#constant/browserKinds'
import { attach, closeIfEmpty, detach, dragBarHeight, tabBounds } from '#main/browser/tabs'
import type { Shell } from '#main/types'
import { displayOf, wholeIn } from '#main/windows/placement'

/** Tabs that go to another window. Their pages are loaded anew there. */
export function registerTabMoves(shell: Shell) {
  const { router, runtime, windowManager, viewManager } = shell
  const { screens } = runtime.desktop

  router.handle('browser.moveTabToExistBrowserWindow', async (from, id, { offset }) => {
    const tab = viewManager.fromWebContentsId(id)
    const target = windowManager.fromWebContentsId(from.id)
    const source = tab?.owner
    if (!tab || !target) return 0
    const { x = 0, y = 0, width = 0, height = 0 } = offset
    const cursor = await screens.cursor()
    if (source) detach(source, tab)
    // The strip comes under the mouse, where the window can go there.
    if (target.nativeWindow.state === 'normal') {
      // With the mouse at y 300 and a strip of 68 the window's top goes to 300 - 34 = 266.
      await target.nativeWindow.setBounds({ y: cursor.y - Math.floor(y / 2) })
    }
    const outer = target.getBounds()
    await attach(shell, target, tab, { x, y, width: outer.width + width, height: outer.height + height })
    if (source) closeIfEmpty(source)
    return target.webContents.id
  })

  router.handle('browser.moveTabToNewBrowserWindow', async (from, id, options) => {
    const tab = viewManager.fromWebContentsId(id)
    const source = windowManager.fromWebContentsId(from.id)
    // A function and not a value, since the tab's owner has to be read anew once the window is
    // made.
    const hasLeft = () => !source || tab?.owner !== source
    if (!tab || !source || hasLeft()) return 0
    const { width, height } = source.nativeWindow.normalBounds
    const cursor = await screens.cursor()
    const target = await windowManager.create(BrowserType.TabBrowserWindow, {}, { show: false })
    // Another window may have taken it meanwhile.
    if (hasLeft() || tab.webContents.closed) {
      target.close()
      return 0
    }
    detach(source, tab)
    const { bounds: display, workArea } = displayOf({ ...cursor, width: 1, height: 1 }, screens.all())
    const middle = display.x + display.width / 2
    // The window goes to the left or right edge of the display, by the half that the mouse is in.
    // Exactly on the middle x stays undefined, and the window keeps the place it was given.
    const x =
      cursor.x < middle ? display.x : cursor.x > middle ? display.x + display.width - width : undefined
    await target.nativeWindow.setState('normal')
    const place = x === undefined ? target.nativeWindow.bounds : { x, y: cursor.y - dragBarHeight }
    const bounds = { ...place, width, height }
    await target.nativeWindow.setBounds(options?.isWhole ? wholeIn(bounds, workArea) : bounds)
    await target.show()
    // tabBounds reads the window's present bounds, so it has to come after setBounds.
    await attach(shell, target, tab, tabBounds(target, screens))
    return target.webContents.id
  })
}
