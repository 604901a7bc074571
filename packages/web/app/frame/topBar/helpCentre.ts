import { appConfig } from '#common/appConfig'
import { pageActions } from '#common/pageActions'
import type { SpaceRecord } from '#common/records'
import { buildSsoUrl } from '#http/ssoUrl'
import { reportNavUsage } from '#common/reportNavUsage'

const home = '/ombra-hc-client/zul-wh/client/index.html#'
/** Members with this role in a space of another product line read that line's help. */
const otherLineRole = 8

const isOtherLine = ({ plovikType, qz_role_type: role }: SpaceRecord) =>
  String(plovikType) !== '0' && Number(role) === otherLineRole

/** The help for who the user is in the current space. */
export async function openHelpCentre(space?: SpaceRecord, tenantId?: string) {
  const line = space && isOtherLine(space) ? '?productline=pentra' : ''
  const url = await buildSsoUrl({ url: `${appConfig.dovHost}${home}${line}`, tenant_id: tenantId })
  await pageActions.openLink({ url })
  reportNavUsage('help_center')
}
