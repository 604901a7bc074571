import { plainAddress } from '#main/links/plainAddress'
import { callsThisClient, showMainWindow, takeCall } from '#main/links/schemeLinks'
import type { Shell } from '#main/types'

export interface OpenResult {
  ok: boolean
  /** What took the address: "default", or the name of another browser; "clipboard" for one that nothing took, "none" where it may be a secret; "noop" without one. */
  via: string
}

const isWebPage = (url: string) => /^https?:/i.test(url)
const isCall = (url: string) => /^(mailto|tel|sms):/i.test(url)

/** Queries of web pages carry tokens, and links of other programs are nothing but one. */
const loggedForm = (url: string) => (isWebPage(url) ? url.split(/[?#]/, 1)[0] : url.split(':', 1)[0])

/**
 * Opens an address with the user's program for it. A page, mail or call for which there is none is copied, and the user
 * is told so; where nothing has come of either, its caller tells him.
 */
export async function openExternalSafe(shell: Shell, url: string): Promise<OpenResult> {
  const { getLang, loggers } = shell
  const { desktop } = shell.runtime
  const { logger } = loggers
  if (!url) return { ok: false, via: 'noop' }
  if (callsThisClient(shell, url)) {
    await takeCall(shell, url, () => showMainWindow(shell))
    return { ok: true, via: 'default' }
  }
  if (await desktop.files.openExternal(url).catch(() => false)) return { ok: true, via: 'default' }
  logger.error('打开外部链接失败', { url: loggedForm(url) })
  if (!isWebPage(url) && !isCall(url)) return { ok: false, via: 'none' }
  const browser = await desktop.files.openElsewhere?.(url).catch(() => undefined)
  if (browser) {
    logger.info('通过备用浏览器打开', { via: browser, url: loggedForm(url) })
    return { ok: true, via: browser }
  }
  try {
    await desktop.clipboard.write({ text: plainAddress(shell, url) })
  } catch (error) {
    logger.error('写入剪贴板失败', { error })
    return { ok: false, via: 'none' }
  }
  logger.warn('所有浏览器均启动失败, 已复制 URL 到剪贴板', { url: loggedForm(url) })
  try {
    desktop.notifications.show({
      title: getLang(isCall(url) ? '链接无法打开，可能没有安装对应的程序' : '无法打开浏览器'),
      body: getLang('链接已复制到剪贴板，请手动粘贴打开'),
    })
  } catch (error) {
    logger.error('显示通知失败', { error })
  }
  return { ok: false, via: 'clipboard' }
}
