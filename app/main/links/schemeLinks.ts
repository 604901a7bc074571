import { BrowserType, LoadingMode } from '#constant/browserKinds'
import type { Shell } from '#main/types'

const testStages = ['daily', 'test', 'pre']
export const schemeOf = (stage: string): string => (testStages.includes(stage) ? 'zeq-alpha' : 'zeq')
/** Of whatever stage. */
export const isSchemeLink = (text: string): boolean => /^zeq(-alpha)?:\/\//i.test(text)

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

/** A text from outside that may be a link of the client's scheme. */
export async function handleSchemeLink(shell: Shell, text: string | undefined) {
  const { ctx, windowManager, bus, mainStore, loggers } = shell
  const start = `${schemeOf(ctx.pcStage)}://`
  if (!text?.toLowerCase().startsWith(start)) return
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
