import { BrowserType } from '#constant/browserKinds'
import { mainWindowSize } from '#constant/product'
import { ohos } from '#main/platform'
import { type BrelWindow, defineActions, type Shell } from '#main/types'
import { centredIn, displayOf } from '#main/windows/placement'
import { returnKey } from '#main/windows/rememberedBounds'

/** Below this its parts would lie on each other. */
const leastSize = { width: 800, height: 500 }

/** Closing, and what the main window does when somebody signs in or out. */
export function logonActions(shell: Shell) {
  const { windowManager, runtime, configuration } = shell
  /** In the middle of its display, and smaller where that has no room for it. */
  async function toEntrySize({ nativeWindow }: BrelWindow) {
    if (nativeWindow.state !== 'normal') await nativeWindow.setState('normal')
    const { workArea } = displayOf(nativeWindow.bounds, runtime.desktop.screens.all())
    await nativeWindow.setBounds(centredIn(workArea, mainWindowSize))
    nativeWindow.change({ resizable: false, maximizable: false, fullScreenable: false })
  }

  async function noteReturn(returns: boolean) {
    const preferences = configuration()
    if (returns !== (preferences.get(returnKey) === true)) await preferences.set(returnKey, returns)
  }

  return defineActions({
    'win-close': window => window.close(),
    'win-close-all': () => windowManager.destroyAll(),

    /** The login page is shown. A start that was to lead past it has opened the window elsewhere. */
    'win-entry': async () => {
      const main = windowManager.mainWindow
      if (main?.nativeWindow.options.resizable === false) await toEntrySize(main)
    },

    /** `returns`: the next start will sign the user in by itself. */
    'win-logon': async (_window, { returns = false }: { returns?: boolean } = {}) => {
      const main = windowManager.mainWindow
      if (!main) return
      // Asked again it stays where the user has put it.
      const isNew = main.nativeWindow.options.resizable === false
      if (isNew) {
        main.nativeWindow.change({
          resizable: true,
          maximizable: true,
          fullScreenable: true,
          minSize: leastSize,
        })
      }
      if (!(await main.rememberBounds(true)) && isNew) await main.nativeWindow.center()
      if (ohos) main.nativeWindow.setContentProtection(false)
      await noteReturn(returns)
    },

    'win-logout': async () => {
      const main = windowManager.mainWindow
      // Their pages may ask to stay. Who signs out himself has been asked, and the next user must find nothing of his.
      windowManager.destroy(BrowserType.TabBrowserWindow)
      for (const window of windowManager.every()) if (window !== main) window.close()
      // it would wait hidden, with what it knows of the user who leaves
      windowManager.destroy(BrowserType.ImageWindow)
      if (!main) return
      await noteReturn(false)
      await main.rememberBounds(false)
      // the next user would be signed in there as the last one
      if (runtime.keepsLogins()) {
        shell.quitAndRelaunch()
        // the page goes on to the login, which tells why he was signed out: that is for the new start
        return new Promise<void>(() => {})
      }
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
}
