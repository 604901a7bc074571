import { BrowserType, LoadingMode } from '#constant/browserKinds'
import { schemeOf } from '#constant/ownScheme'
import type { Shell } from '#main/types'

/** Links to this host name a place of the client, any other goes to the main page. */
export const routerHost = 'desktop'
export const schemeLinkKey = 'app-scheme-url'

/** The client is called: its main window comes forward, or is made. */
export async function showMainWindow({ windowManager }: Pick<Shell, 'windowManager'>) {
  await windowManager.mainWindow?.nativeWindow.restore()
  await windowManager.create(BrowserType.MessagerWindow, {}, { showLoading: LoadingMode.Manual })
}

const hostOf = (link: string) => /^[^:]+:\/\/([^/?#]*)/.exec(link)?.[1]?.toLowerCase()

/**
 * Takes the link with which the client was called, and shows the main window. What the link opens itself lies before
 * that one; what the main page is to open waits for it.
 */
export async function takeCall(shell: Shell, link = '', showMain: () => Promise<unknown>) {
  const opensItself = hostOf(link) === routerHost
  if (!opensItself) await handleSchemeLink(shell, link)
  await showMain()
  if (opensItself) await handleSchemeLink(shell, link)
}

export const callsThisClient = ({ ctx }: Pick<Shell, 'ctx'>, text: string): boolean =>
  text.toLowerCase().startsWith(`${schemeOf(ctx.pcStage)}://`)

/** A text from outside that may be a link of the client's scheme. */
export async function handleSchemeLink(shell: Shell, text: string | undefined) {
  const { ctx, windowManager, bus, mainStore, loggers } = shell
  if (!text || !callsThisClient(shell, text)) return
  if (hostOf(text) === routerHost) {
    try {
      await ctx.router.push(text, { isOutside: true })
    } catch (error) {
      loggers.logger.warn('打开内部链接失败', { error })
    }
    return
  }
  const main = windowManager.mainWindow
  if (main && bus.isSubscribed(main.webContents.id, schemeLinkKey)) bus.emitToWin(schemeLinkKey, text, main)
  else mainStore.set(schemeLinkKey, text)
}
