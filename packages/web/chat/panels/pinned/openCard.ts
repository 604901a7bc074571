/*
 * Makes a card's address whole, has it signed on if both a space and a tenant are known, and opens
 * it in a partition of the tenant's; an empty address opens nothing.
 */
import { appConfig } from '#common/appConfig'
import { pageActions } from '#common/pageActions'
import { tenantDataCenterUrl } from '#http'
import { getSsoUrl } from '#http/ssoUrl'
import type { IMGroup } from '#im/cache/groups/group'

/** The page behind a card, with the user signed in where the service knows him. */
export async function openCard(webUrl: string, { spaceId, ytenantId, space }: IMGroup): Promise<void> {
  if (!webUrl) return
  const tenantId = ytenantId || space?.tenantId
  const isWhole = /^https?:\/\//i.test(webUrl)
  // A relative address goes by way of the tenant's data centre, after `${domain.url}` has given
  // way to the configured host.
  const address = isWhole
    ? webUrl
    : tenantDataCenterUrl(webUrl.replace('${domain.url}', appConfig.dovHost), tenantId)
  const url = (spaceId || space?.id) && tenantId ? await getSsoUrl({ url: address, tenantId }) : address
  await pageActions.openLink({ url, partition: `persist:${tenantId ?? ''}` })
}
