import { BrowserMode } from '#constant/browserKinds'
import { type BrelWindow, type Shell } from '#main/types'
import { type Page } from '#runtime/types'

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

const pagesOf = ({ webContents, nativeWindow }: BrelWindow) => [webContents, ...nativeWindow.views]

/** Windows that wear the user's theme, now that it changed. */
export function changeThemes({ windowManager, ctx, loggers }: Shell) {
  for (const window of windowManager.every()) {
    if (!(window.browserMode & BrowserMode.ChangeTheme) || !ctx.themeLink) continue
    for (const page of pagesOf(window)) {
      injectTheme(page, ctx.themeLink).catch((err: unknown) =>
        loggers.logger.error('浏览器切换皮肤失败', { err }),
      )
    }
  }
}
