import { isError, serviceApi } from '#http'

/** How a tenant wants its departments shown. */
export interface TenantFlags {
  /** By their full names. */
  showLongDept: boolean
  /** With the numbers of their members. */
  showOrgNumber: boolean
  /** Below the people. */
  memberFirstInSelectMember: boolean
}

export const noFlags: TenantFlags = {
  showLongDept: false,
  showOrgNumber: false,
  memberFirstInSelectMember: false,
}

const known = new Map<string, TenantFlags>()

/** As they were the last time. */
export const knownTenantFlags = (tenantId: string): TenantFlags | undefined => known.get(tenantId)

const isOn = (value: unknown) => Number(value) === 1

/** Nothing when the service did not answer. */
export async function askTenantFlags(tenantId: string): Promise<TenantFlags | undefined> {
  const reply = await serviceApi.contacts.getGlobalConfig({ tenantId })
  if (isError(reply)) return
  const flags = {
    showLongDept: isOn(reply?.showLongDept),
    showOrgNumber: isOn(reply?.showOrgNumber),
    memberFirstInSelectMember: isOn(reply?.memberFirstInSelectMember),
  }
  known.set(tenantId, flags)
  return flags
}
