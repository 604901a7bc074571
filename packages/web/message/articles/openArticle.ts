/*
 * Opens an article through a sign-in address made for the tenant of the conversation's space, or
 * for the current tenant when there is none.
 */
import { vuexBridge } from '#common/vuexBridge'
import { getSsoUrl } from '#http/ssoUrl'
import type { IMMessage } from '#im/cache/messages/message'
import { openMessageAddress } from '#web/shared/cards/openMessageAddress'

/** Opens an article with the reader signed in, where that is wanted. */
export async function openArticle(address: string, message: IMMessage): Promise<void> {
  const { opposite } = message
  const space = opposite && 'space' in opposite ? opposite.space : undefined
  const tenantId = space?.tenantId || vuexBridge.getTenantId()
  const url = await getSsoUrl({ url: address, tenantId })
  // The same tenant names the partition, which keeps the sessions of different tenants apart.
  await openMessageAddress(url, message, { partition: `persist:${tenantId ?? ''}` })
}
