import type { LocationQueryRaw, RouteLocationNormalized } from 'vue-router'
import { vuexBridge } from '#common/vuexBridge'
import type { Id } from '#http/requestParts'

const firstPage = '/main/contacts/daily'

/** What the pages know of the user's place, beyond the route. */
export const shownPlace = {
  /** The department of the organisation; none at its top. */
  deptId: '' as Id,
  /** The marked row of the company. */
  activeKey: 'myTenant',
}

interface LeftPlace {
  owner: string
  path: string
  query: LocationQueryRaw
  activeKey: string
  /** How far the page was scrolled. */
  top: number
}

let left: LeftPlace | undefined

const ownerNow = () => {
  const { member_id: member, tenant_id: tenant } = vuexBridge.getLogonUser() ?? {}
  return `${member} ${tenant}`
}

/** Whoever goes to write to somebody comes back to where he found him. */
export function leavePlace(from: RouteLocationNormalized, to: RouteLocationNormalized, top: number): void {
  const { deptId, activeKey } = shownPlace
  const query = from.path.includes('/org/') ? { ...from.query, deptId: deptId || undefined } : from.query
  const isForChat = to.path.startsWith('/main/im')
  left = isForChat ? { owner: ownerNow(), path: from.path, query, activeKey, top } : undefined
}

/** Where the contacts open. */
export const contactsPlace = (): { path: string; query: LocationQueryRaw } =>
  left?.owner === ownerNow() ? { path: left.path, query: left.query } : { path: firstPage, query: {} }

/** What else there is to restore there, once. */
export function takePlace(path: string): LeftPlace | undefined {
  const found = left?.path === path ? left : undefined
  left = undefined
  return found
}
