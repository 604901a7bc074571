import type { OpenLinkOptions } from '#common/actions/webApps'
import { deploymentSettings } from '#common/deployment'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { withoutQuery } from '#http/address'
import { isSsoAddress } from '#http/ssoUrl'
import { openInInternalBrowser, openInSystemBrowser } from '#web/shared/browsers'
import { answerAsker } from '#web/shared/windowFeatures'

/** A session of its own is for pages that sign on, or that only their maker's session knows. */
const keepsPartition = (url: string) =>
  url.includes('noSyncCookie=true') || isSsoAddress(url) || url.startsWith('blob:')

/** The one way to a web address: by the caller's choice, else by the user's. */
export async function openLink({ partition, ...options }: OpenLinkOptions) {
  const { url } = options
  const { knowledgeHost } = deploymentSettings
  const isOfKnowledge = Boolean(knowledgeHost) && url.includes(knowledgeHost)
  const way = isOfKnowledge ? 'systemBrowser' : options.use || vuexBridge.getLogonUserSettings().openLinkWay
  const { url: _url, originUrl: _origin, customArgs: _forPage, ...told } = options
  logger.info({ message: '打开链接', extra: { args: { ...told, url: withoutQuery(url) } } })
  if (way !== 'internalBrowser') {
    answerAsker(options)
    return openInSystemBrowser(url, options)
  }
  await openInInternalBrowser({ ...options, partition: keepsPartition(url) ? partition : undefined })
}
