import { vuexBridge } from '#common/vuexBridge'
import { call, settle } from './call'
import { resolveUrlWithDomains } from './domains'
import { getMultiData } from './domainUpdates'
import { http } from './http'
import type { TenantScope } from './requestParts'
import { isError } from './serviceError'

const chatClose = '/ombra-aip-vpa/apiregister/robot/chatClose'

/** Has a robot end its answer. One of a tenant that the user does not belong to is asked where that one's data lies. */
export async function closeRobotChat({ closeChatId, tenantId = '' }: TenantScope & { closeChatId: string }) {
  const body = { closeChatId }
  if (!tenantId || vuexBridge.getTenantIds().includes(tenantId)) {
    return call.post<{ status?: number }>(chatClose, body, { tenantId })
  }
  const { token, sign, member_id: memberId } = vuexBridge.getLogonUser() ?? {}
  return settle(async () => {
    const domains = await getMultiData({ token, sign, memberId, tenantIdList: [tenantId] })
    if (isError(domains)) return domains
    const url = resolveUrlWithDomains(chatClose, tenantId, undefined, domains)
    if (isError(url)) return url
    return http.post<{ status?: number }>(url, body, {
      headers: { tenantId },
      option: { notMultiple: true },
    })
  })
}
