import { BrowserType } from '#constant/browserKinds'
import type { LanguageTable } from '#constant/records'
import { hearTabKeys } from '#main/browser/keys'
import { hideTab, hotfixWindowOffset, tabBounds } from '#main/browser/tabs'
import { askToLeave } from '#main/windows/askToLeave'
import { setDockTitle } from '#main/windows/title'
import type { Shell, ViewKindPart } from '#main/types'

/** Pages of the service read the client's version and language from it. */
export function tabUserAgent({ runtime, ctx, mainStore }: Pick<Shell, 'runtime' | 'ctx' | 'mainStore'>) {
  const { alias = 'zh_CN' } = (mainStore.get('language') ?? {}) as LanguageTable
  const own = runtime.userAgent.replace('WOW64', '')
  return `${own} BrelBrowser/${ctx.version}-${ctx.buildVersion} locale=${alias}`
}

/** A tab: a web page, or a page of the client itself. */
export const tabKind = (shell: Shell, kind: number): ViewKindPart => ({
  userAgent: given => given ?? (kind === BrowserType.TabView ? tabUserAgent(shell) : undefined),

  setUp(tab) {
    const { webContents: page, nativeView, metaData } = tab
    const tell = (channel: string, ...args: unknown[]) => tab.owner?.webContents.send(channel, ...args)
    const name = (title: string) => tab.owner && setDockTitle(tab.owner, title)

    // It waits in its later size, so that its page is laid out for it.
    if (tab.owner) nativeView.setBounds(tabBounds(tab.owner, shell.runtime.desktop.screens))
    hideTab(tab)

    hearTabKeys(page, {
      refresh: () => page.reload(),
      remove: () => tell('browser.removeTab'),
      switchTo: digit => tell('browser.switchTab', digit),
      openDevTools: () => page.openDevTools(),
    })
    // a half-filled form, when the page is loaded anew or goes elsewhere
    page.on('leaving', leave => leave.decide(askToLeave(shell, tab.owner)))
    page.on('domReady', () => typeof metaData.fixedTitle === 'string' && name(metaData.fixedTitle))
    page.on('titled', name)
    page.on('failed', ({ mainFrame }) => mainFrame && tell('browser.interruptLoading', tab.id))
    // The browser lays it over the whole screen by itself; nothing may place the tab meanwhile.
    page.on('fullScreen', on => {
      shell.loggers.logger.info(on ? 'enter-html-full-screen' : 'leave-html-full-screen')
      metaData.htmlFullScreen = on
      if (tab.owner) hotfixWindowOffset(shell, tab.owner)
    })

    const toggleDevTools = `browser(${tab.id}).toggleDevTools` as const
    shell.router.handle(toggleDevTools, () => page.openDevTools())
    page.once('closed', () => shell.router.removeHandler(toggleDevTools))
  },
})
