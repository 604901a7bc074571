import type { WebPageInfo } from '#constant/dataSync'
import type { OpenLinkOptions } from '#common/actions/webApps'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { openAddress } from '#common/openAddress'
import { bridge } from '#common/shell'
import { Toast } from '#web/base'
import { checkUrlSafety } from '#web/shared/linkSafety'
import { openExternal } from '#web/shared/openExternal'

/** A bare host name is an address too. */
function completed(url: string) {
  const given = url.trim()
  return !given || given.includes(':') ? given : `https://${given}`
}
const checked = (url: string, safeCheck = false) => (safeCheck ? checkUrlSafety(url) : url)

/** Files of this computer have a door of their own, which starts no program that lies among them. */
const isFile = (url: string) => /^file:/i.test(url)

interface Leaving {
  safeCheck?: boolean
  /** The application service or one of its pages has named the address, which may be a link of another program. */
  startsProgram?: boolean
}

/** Opens an address with the system's own program for it: web pages and mail, and nothing else that others have written. */
export async function openInSystemBrowser(given: string, { safeCheck, startsProgram }: Leaving = {}) {
  if (!given.trim()) return
  const url = startsProgram && !isFile(given.trim()) ? completed(given) : openAddress(given)
  if (url) return openExternal(await checked(url, safeCheck))
  logger.warn({ message: '拒绝链接打开其他程序', extra: { scheme: given.trim().split(':', 1)[0] } })
  Toast(lang('此链接不能打开其他程序'))
}

/** Mail, calls and the links of other programs are no pages. */
export const isPage = (url: string) => /^(https?|blob|data|about):/i.test(url)

/** Opens an address in a tab of the built-in browser. */
export async function openInInternalBrowser(options: OpenLinkOptions) {
  const url = completed(options.url)
  if (!isPage(url)) return openInSystemBrowser(url, options)
  const { uuid, favicon, title: fixedTitle, originUrl, sourceWebContentsId, proxyId, customArgs } = options
  await bridge()?.dataSync.sendToBrowser('dataSync.webPageInfo', {
    uuid,
    url: await checked(url, options.safeCheck),
    favicon,
    fixedTitle,
    originUrl,
    sourceWebContentsId,
    proxyId,
    nativeArgs: { webPreferences: { partition: options.partition ?? '' } },
    customArgs,
  } satisfies WebPageInfo)
}
