import { BrowserType, kindOf } from '#constant/browserKinds'
import type { Bounds } from '#constant/records'
import { displayOf } from '#main/windows/placement'
import { setDockTitle } from '#main/windows/title'
import type { BrelView, BrelWindow, Shell } from '#main/types'

/** The strip's page has this much of the window to itself. */
export const titleBarHeight = 68
/** Of the strip, the part by which one drags the window. */
export const dragBarHeight = 16

const tabKinds: readonly number[] = [BrowserType.TabView, BrowserType.TabNodeView]
export const isTabView = ({ browserType }: BrelView): boolean => tabKinds.includes(kindOf(browserType))
const isBrowserWindow = ({ browserType }: BrelWindow) => kindOf(browserType) === BrowserType.TabBrowserWindow

export const viewsOf = ({ viewManager }: Pick<Shell, 'viewManager'>, window: BrelWindow): BrelView[] =>
  viewManager.get().filter(view => view.owner === window)

/** The tab that the window shows. */
export const getLastFocusedView = (
  shell: Pick<Shell, 'viewManager'>,
  window: BrelWindow,
): BrelView | undefined =>
  viewsOf(shell, window)
    .filter(view => isTabView(view) && view.nativeView.visible)
    .toSorted((a, b) => b.lastFocusedTime - a.lastFocusedTime)[0]

type Screens = Pick<Shell['runtime']['desktop']['screens'], 'all'>

/** A maximised window may tell bounds that reach beyond its display on both sides. */
const reachingBeyond = (length: number, seen: number) => 2 * Math.floor(Math.min(seen - length, 0) / 2)

/** Below the strip, as far as one sees the window. */
export function tabBounds({ nativeWindow }: BrelWindow, screens: Screens): Bounds {
  const { bounds, state } = nativeWindow
  const { width, height } = bounds
  const seen = state === 'maximized' ? displayOf(bounds, screens.all()).workArea : bounds
  return {
    x: 0,
    y: titleBarHeight,
    width: width + reachingBeyond(width, seen.width),
    height: height - titleBarHeight + reachingBeyond(height, seen.height),
  }
}

/** Lays the shown tab below the strip again. One that fills the screen stays as it is. */
export function hotfixWindowOffset(shell: Pick<Shell, 'viewManager' | 'runtime'>, window: BrelWindow) {
  if (window.isDestroyed()) return
  const tab = getLastFocusedView(shell, window)
  if (tab && !tab.metaData.htmlFullScreen) tab.place(tabBounds(window, shell.runtime.desktop.screens))
}

/** Hidden tabs keep their size, so that they are not laid out with every step of a resize. */
export function hideTab(tab: BrelView) {
  tab.nativeView.setBounds(tab.nativeView.bounds)
  tab.nativeView.setVisible(false)
}

/** Lays a view over the window. Notices and panels stay above the tabs. */
export async function attach(shell: Shell, window: BrelWindow, view: BrelView, bounds: Bounds) {
  await window.addBrelView(view, bounds)
  if (!isBrowserWindow(window)) return
  if (isTabView(view)) {
    for (const other of viewsOf(shell, window)) {
      if (!isTabView(other)) other.nativeView.toTop()
      else if (other !== view) hideTab(other)
    }
  }
  if (kindOf(view.browserType) === BrowserType.TabView) setDockTitle(window, view.webContents.title)
  hotfixWindowOffset(shell, window)
}

/** The strip hears of it first, and takes the tab out without closing it. */
export function detach(window: BrelWindow, view: BrelView) {
  if (isBrowserWindow(window)) window.webContents.send('browser.onlyRemoveTab', view.id)
  window.removeBrelView(view)
}

export function closeView(window: BrelWindow, view: BrelView) {
  detach(window, view)
  view.close()
}

/** A window without any page below its strip has no use. */
export function closeIfEmpty(window: BrelWindow) {
  if (!window.isDestroyed() && !window.getBrowserViews().length) window.close()
}
