import { textOf } from '#common/json'
import type { GroupServiceRecord } from '#web/base'

/** A group's application may ask for the services that the companies of the group have booked. */
export function fillServices(url: string, services: GroupServiceRecord['groupServiceList'] = []): string {
  const joined = (field: 'productLineId' | 'serviceCode' | 'companyId') =>
    services
      .map(service => textOf(service[field]))
      .filter(Boolean)
      .join(',')
  const values = new Map([
    ['productId', joined('productLineId')],
    ['serviceCode', joined('serviceCode')],
    ['businessTenantID', joined('companyId')],
    ['businessTenantId', joined('companyId')],
  ])
  return url.replace(/\$\{(\w+)\}/g, (placeholder, name: string) => values.get(name) || placeholder)
}
