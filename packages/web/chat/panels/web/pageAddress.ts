import { vuexBridge } from '#common/vuexBridge'
import { clientCertify } from '#http/clientCertify'
import { isSignInPage } from '#http/domains'
import type { Peer } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import { openAddress } from '#common/openAddress'

const tokenName = 'vltAccessToken'

/** Before the fragment, and without a change to the rest. */
function withToken(address: string): string {
  const token = vuexBridge.getLogonUser()?.vlt_access_token
  if (!token || address.includes(tokenName)) return address
  const [, page = '', fragment = ''] = /^([^#]*)(.*)$/s.exec(address)!
  const joint = !page.includes('?') ? '?' : /[?&]$/.test(page) ? '' : '&'
  return `${page}${joint}${tokenName}=${encodeURIComponent(token)}${fragment}`
}

/**
 * The address of a page about a conversation. Any card or link can name one, so the user's token goes to the service's
 * own alone, and nothing but the web is opened. Empty when there is nothing to open.
 */
export async function pageAddress(address: string, entity?: Peer): Promise<string> {
  const group = entity instanceof IMGroup ? entity : undefined
  const filled = await clientCertify.replaceSomeParams(address.trim(), {
    locale: vuexBridge.getLanguage().alias,
    gid: group?.gid,
    imGroupId: entity?.id,
    teamName: entity?.name,
    tenantId: group?.space?.tenantId,
  })
  if (!filled) return ''
  if (isSignInPage(filled)) return withToken(filled)
  const page = openAddress(filled) ?? ''
  return /^https?:/i.test(page) ? page : ''
}
