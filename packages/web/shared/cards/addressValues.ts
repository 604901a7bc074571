import { vuexBridge } from '#common/vuexBridge'
import type { AddressValues } from '#http/clientCertify'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { useCooperStore } from '#web/base'

export interface Place {
  tenantId?: string
  qzId?: string
}

/** The tenant and the space of the conversation that a message stands in, as far as it has some. */
export function placeOf(message?: IMMessage): Place {
  const { from } = message ?? {}
  if (!(from instanceof IMGroup)) return {}
  return { tenantId: from.ytenantId || from.space?.tenantId, qzId: from.spaceId || from.space?.id }
}

/** What the group's own business is, as its services know it. */
function businessOf({ id }: IMGroup) {
  const services = useCooperStore().getCooperInfo(id)?.groupServiceList ?? []
  const joined = (field: 'productLineId' | 'serviceCode' | 'companyId') =>
    services
      .map(service => service[field])
      .filter(Boolean)
      .join(',') || undefined
  return {
    productId: joined('productLineId'),
    serviceCode: joined('serviceCode'),
    businessTenantId: joined('companyId'),
  }
}

/** What an address in a message may ask for. */
export function addressValues(message?: IMMessage, { tenantId, qzId }: Place = {}): AddressValues {
  const own = placeOf(message)
  const tenant = tenantId || own.tenantId || vuexBridge.getTenantId()
  const values = {
    tenantId: tenant,
    qzId: qzId || own.qzId || vuexBridge.getQzIdByTenantId(tenant ?? ''),
  }
  const group = message?.type === 'groupchat' && message.from
  if (!(group instanceof IMGroup)) return values
  return {
    ...values,
    ...businessOf(group),
    groupAppBusinessId: group.businessId,
    gid: group.gid,
    groupAppLabelId: group.groupLabelId,
    imGroupId: group.id,
    teamName: group.name,
  }
}
