import { vuexBridge } from './vuexBridge'

/** What the navigation does not offer, links open elsewhere. */
export function isServiceNotInNav(serviceCode?: string): boolean {
  const { tenantMenuList = [], personalMenuList = [], sysMenuList = [] } = vuexBridge.getNavMenu()
  const entries = [...tenantMenuList, ...personalMenuList, ...sysMenuList]
  return !entries.some(entry => String(entry.serviceCode) === serviceCode)
}
