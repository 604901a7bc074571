import { BrowserType } from '#constant/browserKinds'
import { ohos } from '#main/platform'
import { type BrelWindow, defineActions, type Shell } from '#main/types'

/** The main window until somebody has signed in. */
const entrySize = { width: 1050, height: 630 }
/** Below this its parts would lie on each other. */
const leastSize = { width: 800, height: 500 }

async function toEntrySize({ nativeWindow }: BrelWindow) {
  if (nativeWindow.state !== 'normal') await nativeWindow.setState('normal')
  await nativeWindow.setBounds(entrySize)
  nativeWindow.change({ resizable: false, maximizable: false, fullScreenable: false })
  await nativeWindow.center()
}

/** Closing, and what the main window does when somebody signs in or out. */
export const logonActions = ({ windowManager }: Shell) =>
  defineActions({
    'win-close': window => window.close(),
    'win-close-all': () => windowManager.destroyAll(),

    'win-logon': async () => {
      const main = windowManager.mainWindow
      if (!main) return
      // Asked again it stays where the user has put it.
      if (main.nativeWindow.options.resizable === false) {
        main.nativeWindow.change({
          resizable: true,
          maximizable: true,
          fullScreenable: true,
          minSize: leastSize,
        })
        await main.nativeWindow.center()
      }
      await main.rememberBounds(true)
      if (ohos) main.nativeWindow.setContentProtection(false)
    },

    'win-logout': async () => {
      const main = windowManager.mainWindow
      for (const window of windowManager.every()) if (window !== main) window.close()
      // it would wait hidden, with what it knows of the user who leaves
      windowManager.destroy(BrowserType.ImageWindow)
      if (!main) return
      await main.rememberBounds(false)
      await main.hide()
      await toEntrySize(main)
      setTimeout(() => {
        if (!main.isDestroyed() && !main.nativeWindow.visible) void main.show()
      }, 2000)
    },

    /** A window that is still hidden after signing out comes back for the next log-in. */
    'win-logout-compensate': async () => {
      const main = windowManager.mainWindow
      if (!main || main.nativeWindow.visible) return
      if (main.nativeWindow.state === 'maximized') await toEntrySize(main)
      await main.show()
      if (!ohos) return
      main.nativeWindow.setContentProtection(true)
      main.nativeWindow.change({ maximizable: false })
    },
  })
