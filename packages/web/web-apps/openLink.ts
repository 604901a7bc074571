import { type OpenLinkOptions } from '#common/actions/webApps'
import { deploymentSettings } from '#common/deployment'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { withoutQuery } from '#http/address'
import { isSsoAddress } from '#http/ssoUrl'
import { checkUrlSafety } from '#web/shared/linkSafety'

/** A bare host name is an address too. */
function completed(url: string) {
  const given = url.trim()
  return !given || given.includes(':') ? given : `https://${given}`
}

/** Opens an address with the system's own program for it. */
export async function openInSystemBrowser(given: string, safeCheck = false) {
  const url = completed(given)
  if (url) await askShell('shell-openExternal', { url: safeCheck ? await checkUrlSafety(url) : url })
}

/** Opens an address in a tab of the built-in browser, which the system's stands in for while there is none. */
export const openInInternalBrowser = ({ url, safeCheck }: OpenLinkOptions) =>
  openInSystemBrowser(url, safeCheck)

/** A session of its own is for pages that sign on, or that only their maker's session knows. */
const keepsPartition = (url: string) =>
  url.includes('noSyncCookie=true') || isSsoAddress(url) || url.startsWith('blob:')

/** The one way to a web address: by the caller's choice, else by the user's. */
export async function openLink({ partition, ...options }: OpenLinkOptions) {
  const { url, safeCheck } = options
  const { knowledgeHost } = deploymentSettings
  const isOfKnowledge = Boolean(knowledgeHost) && url.includes(knowledgeHost)
  const way = isOfKnowledge ? 'systemBrowser' : options.use || vuexBridge.getLogonUserSettings().openLinkWay
  const { url: _url, originUrl: _origin, ...told } = options
  logger.info({ message: '打开链接', extra: { args: { ...told, url: withoutQuery(url) } } })
  if (way !== 'internalBrowser') return openInSystemBrowser(url, safeCheck)
  await openInInternalBrowser({ ...options, partition: keepsPartition(url) ? partition : undefined })
}
