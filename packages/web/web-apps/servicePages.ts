/*
 * Makes openers for pages of a tenant's data center: each awaits the signed address, then passes
 * it to `openLink` with a tab id made from tenant and path.
 */
import type { ServicePage } from '#common/actions/webApps'
import { tenantDataCenterUrl } from '#http'
import { getSsoUrl } from '#http/ssoUrl'
import { applicationTab } from '#web/shared/applications/applicationTab'
import { openLink } from './openLink'

const opening =
  (path: string) =>
  async ({ tenantId, use }: ServicePage) => {
    const url = await getSsoUrl({ url: tenantDataCenterUrl(path, tenantId), tenantId })
    // Tenant `t1` gets the partition `persist:t1`; without a tenant it is plain `persist:`.
    await openLink({
      url,
      use,
      uuid: applicationTab(tenantId ?? '', path),
      partition: `persist:${tenantId ?? ''}`,
    })
  }

export const openGroupAppPage = opening('/sorrel-ec-link/zul-wh/groupapp/index.html#/noChatRecord')
export const openRobotMarket = opening('/sorrel-ec-link/zul-wh/robotMarket/pc/index.html')
