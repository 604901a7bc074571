import type { WebPageInfo } from '#constant/dataSync'
import type { OpenLinkOptions } from '#common/actions/webApps'
import { bridge } from '#common/shell'
import { checkUrlSafety } from '#web/shared/linkSafety'
import { openExternal } from '#web/shared/openExternal'

/** A bare host name is an address too. */
function completed(url: string) {
  const given = url.trim()
  return !given || given.includes(':') ? given : `https://${given}`
}
const checked = (url: string, safeCheck = false) => (safeCheck ? checkUrlSafety(url) : url)

/** Opens an address with the system's own program for it. */
export async function openInSystemBrowser(given: string, safeCheck = false) {
  const url = completed(given)
  if (url) await openExternal(await checked(url, safeCheck))
}

/** Mail, calls and the links of other programs are no pages. */
export const isPage = (url: string) => /^(https?|blob|data|about|file):/i.test(url)

/** Opens an address in a tab of the built-in browser. */
export async function openInInternalBrowser(options: OpenLinkOptions) {
  const url = completed(options.url)
  if (!isPage(url)) return openInSystemBrowser(url, options.safeCheck)
  const { uuid, favicon, title: fixedTitle, originUrl, sourceWebContentsId, customArgs } = options
  await bridge()?.dataSync.sendToBrowser('dataSync.webPageInfo', {
    uuid,
    url: await checked(url, options.safeCheck),
    favicon,
    fixedTitle,
    originUrl,
    sourceWebContentsId,
    nativeArgs: { webPreferences: { partition: options.partition ?? '' } },
    customArgs,
  } satisfies WebPageInfo)
}
