import { vuexBridge } from '#common/vuexBridge'
import { tenantDataCenterUrl } from '#http/domains'
import type { MeetingConfig } from '#http/meetingCenter'
import { buildSsoUrl } from '#http/ssoUrl'
import { withParameters } from '#web/shared/web-container/withParameters'
import { showSecurityVerify } from './showSecurityVerify'

/** Lets the user prove on the service's own page who he is, and goes on when that page says so. */
export async function openTencentAuthorization(
  tenantId: string,
  { global }: MeetingConfig,
  goOn: () => unknown,
): Promise<void> {
  const query = {
    mobile: vuexBridge.getLogonUser()?.mobile ?? '',
    ytenantId: tenantId,
    timestamp: String(Date.now()),
  }
  const page = withParameters(tenantDataCenterUrl(global?.pages?.authUrl ?? '', tenantId), query)
  showSecurityVerify({
    url: await buildSsoUrl({ url: page, tenant_id: tenantId, isApplication: true }),
    tencentAuthCallBack: ({ result }) => void (result === true && goOn()),
  })
}
