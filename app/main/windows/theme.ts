import { BrowserMode } from '#constant/browserKinds'
import type { BrelWindow, Shell } from '#main/types'
import type { Page } from '#runtime/types'

/** Puts the theme's style sheet in the place of an earlier one, when the page has nothing better to do. */
export const injectTheme = (page: Page, address: string): Promise<void> =>
  page.evaluate(`requestIdleCallback(() => {
    if (!document.head) return
    for (const link of document.head.querySelectorAll('link[rel=stylesheet][href*=designtokens]')) link.remove()
    const link = document.createElement('link')
    link.rel = 'stylesheet'
    link.href = ${JSON.stringify(address)}
    document.head.append(link)
  }) && undefined`)

/** Gives the window's pages the theme that the user has now, where its kind wears one. */
export async function wearTheme(window: BrelWindow, { ctx, loggers }: Pick<Shell, 'ctx' | 'loggers'>) {
  if (!(window.browserMode & BrowserMode.ChangeTheme) || !ctx.themeLink) return
  const pages = [window.nativeWindow.page, ...window.nativeWindow.views]
  try {
    await Promise.all(pages.map(page => injectTheme(page, ctx.themeLink)))
  } catch (err) {
    loggers.logger.error('浏览器切换皮肤失败', { err })
  }
}
