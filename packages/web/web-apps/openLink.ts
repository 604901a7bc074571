import { logger } from '#common/logger'
import { type OpenLinkOptions } from '#common/actions/webApps'
import { askShell } from '#common/shell'
import { withoutQuery } from '#http/address'
import { checkUrlSafety } from '#web/shared/linkSafety'

/** Opens an address in the user's browser. A bare host name is one too. */
export async function openLink({ url, safeCheck, ...options }: OpenLinkOptions) {
  const given = url.trim()
  if (!given) return
  const address = given.includes(':') ? given : `https://${given}`
  logger.info({ message: '打开链接', extra: { args: { ...options, url: withoutQuery(address) } } })
  await askShell('shell-openExternal', { url: safeCheck ? await checkUrlSafety(address) : address })
}
