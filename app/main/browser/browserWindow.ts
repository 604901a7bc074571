import { hearTabKeys } from '#main/browser/keys'
import { dragBarHeight, hotfixWindowOffset, titleBarHeight } from '#main/browser/tabs'
import type { Shell, WindowKindPart } from '#main/types'

/** A window of the built-in browser. Its own page is the strip of tabs. */
export const browserWindowKind = (shell: Shell): WindowKindPart => ({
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
    nativeWindow.on('close', () => window.handleSaveBounds())
  },
})
