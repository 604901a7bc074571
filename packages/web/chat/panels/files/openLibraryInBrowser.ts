/*
 * Builds the address of a group's library page, adds the sign-on for the right tenant and opens it
 * in the system browser.
 */
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { tenantDataCenterUrl } from '#http'
import { buildSsoUrl } from '#http/ssoUrl'
import type { FileChat } from './fileChat'

/** The library of a group has a page of its own. */
export async function openLibraryInBrowser({ group, isProject, groupId }: FileChat): Promise<void> {
  const kind = isProject ? 'project' : 'team'
  const page = `/sorrel-ec-file/zul-wh/file/index.html#/company/${kind}/list?type=${kind}&fid=${groupId}`
  // The tenant of the group's space comes first; the user's current one serves only when the space
  // names none.
  const tenant_id = group?.space?.tenantId || vuexBridge.getTenantId()
  const url = await buildSsoUrl({ url: tenantDataCenterUrl(page), tenant_id })
  await pageActions.openLink({ url, use: 'systemBrowser' })
}
