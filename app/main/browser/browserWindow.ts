import { hearTabKeys } from '#main/browser/keys'
import type { ClosingTabs } from '#main/browser/closingTabs'
import { closeView, dragBarHeight, hotfixWindowOffset, titleBarHeight, viewsOf } from '#main/browser/tabs'
import { isMac } from '#main/platform'
import type { Shell, WindowKindPart } from '#main/types'
import { waitHidden } from '#main/windows/lingering'
import { setDockTitle } from '#main/windows/title'

/** The browser never gives back the 5 MB of a window that has closed, and a waiting one holds 40. */
const patience = 60 * 60_000

/** There it would lie minimised among the others. */
const isSeenWhenHidden = ({ runtime }: Shell) => isMac || runtime.desktop.isPlain

/**
 * A window of the built-in browser. Its own page is the strip of tabs. The last one to close waits without a tab for the
 * next page that is opened.
 */
export const browserWindowKind = (shell: Shell, closing: ClosingTabs): WindowKindPart => ({
  hasOwnKeys: true,
  setUp(window) {
    const { nativeWindow, webContents: strip } = window
    Object.assign(window.metaData, { titleBarHeight, dragBarHeight })
    hearTabKeys(strip, {
      refresh: () => strip.send('browser.refreshTab'),
      remove: () => strip.send('browser.removeTab'),
      switchTo: digit => strip.send('browser.switchTab', digit),
      openDevTools: () => strip.send('browser.toggleDevTools'),
    })
    nativeWindow.on('state', () => hotfixWindowOffset(shell, window))
    // Only then are the bounds of the new state known.
    nativeWindow.on('resized', () => hotfixWindowOffset(shell, window))
    // Its page knows the user and the space of its beginning.
    const { userInfo } = shell.ctx
    const isOnly = () => shell.windowManager.ofKind(window.browserType).length === 1
    function end() {
      const mayWait = isOnly() && nativeWindow.state !== 'fullScreen' && shell.ctx.userInfo === userInfo
      if (!mayWait || isSeenWhenHidden(shell)) return void nativeWindow.destroy()
      for (const view of viewsOf(shell, window)) closeView(window, view)
      strip.closeDevTools()
      setDockTitle(window, strip.title)
      waitHidden(nativeWindow, patience)
    }
    // a link would come before its page is back
    strip.on('crashed', () => nativeWindow.visible || void nativeWindow.destroy())
    nativeWindow.on('close', event => {
      window.handleSaveBounds()
      if (shell.isEnding) return
      event.prevent()
      void closing.mayCloseAll(window).then(mayClose => mayClose && !window.isDestroyed() && end())
    })
  },
})
