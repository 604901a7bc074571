import { hearTabKeys } from '#main/browser/keys'
import type { ClosingTabs } from '#main/browser/closingTabs'
import { dragBarHeight, hotfixWindowOffset, isTabView, titleBarHeight, viewsOf } from '#main/browser/tabs'
import type { Shell, WindowKindPart } from '#main/types'

/** A window of the built-in browser. Its own page is the strip of tabs. */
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
    let isFree = false
    nativeWindow.on('close', event => {
      window.handleSaveBounds()
      if (isFree || shell.isEnding || !viewsOf(shell, window).some(isTabView)) return
      event.prevent()
      void closing.mayCloseAll(window).then(mayClose => {
        if (!mayClose || window.isDestroyed()) return
        isFree = true
        window.close()
      })
    })
  },
})
