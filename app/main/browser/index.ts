import { BrowserType } from '#constant/browserKinds'
import { browserWindowKind } from '#main/browser/browserWindow'
import { closingTabs } from '#main/browser/closingTabs'
import { registerNavigation } from '#main/browser/navigation'
import { tabKind } from '#main/browser/tabKind'
import { registerTabMoves } from '#main/browser/tabMoves'
import { registerViews } from '#main/browser/views'
import type { Shell } from '#main/types'

/** The built-in browser: windows whose page is a strip of tabs, and the pages below it. */
export function registerBrowser(shell: Shell) {
  const closing = closingTabs(shell)
  shell.windowManager.extend('TabBrowserWindow', browserWindowKind(shell, closing))
  shell.viewManager.extend('TabView', tabKind(shell, BrowserType.TabView))
  shell.viewManager.extend('TabNodeView', tabKind(shell, BrowserType.TabNodeView))
  registerViews(shell, closing)
  registerTabMoves(shell)
  registerNavigation(shell)
}
