import { appLimits } from '#common/constants'
import { type RecentUseItem, vuexBridge } from '#common/vuexBridge'
import { recentUseDao } from '#im/database'

const conversations = ['chat', 'groupchat']

/** Whether a click on the navigation opens it: such applications are not listed as recently used. */
export function isNavMenuItem(item?: Partial<RecentUseItem>): boolean {
  if (!item || conversations.includes(item.type ?? '')) return false
  const { tenantMenuList = [], personalMenuList = [] } = vuexBridge.getNavMenu()
  const id = String(item.id ?? '')
  const codes = [String(item.serviceCode || id), id].filter(Boolean)
  return [...tenantMenuList, ...personalMenuList].some(
    entry => codes.includes(String(entry.serviceCode)) || (!!id && String(entry.id) === id),
  )
}

export const filterRecentUseByNav = (items?: RecentUseItem[]) =>
  (items ?? []).filter(item => !isNavMenuItem(item))

/** The applications and assistants that the tenant's user opened last. */
export const getRecentApplications = (tenantId: string) =>
  recentUseDao.getMemberRecentUse({
    tenantId,
    limit: appLimits.recentUse,
    excludeItemTypes: conversations,
  })

/** The conversations that the user was in last. */
export const getRecentChats = () =>
  recentUseDao.getMemberRecentUse({
    tenantId: vuexBridge.getTenantId() ?? '',
    limit: appLimits.recentUse,
    itemTypes: conversations,
  })

interface RecentUse {
  item?: RecentUseItem
  /** Forgets the item. */
  isRemove?: boolean
  tenantId?: string
  /** Gets the tenant's new list, as the store takes it. */
  callback?: (lists: Record<string, RecentUseItem[]>) => void
}

/** Remembers that the user opened something just now. */
export async function saveRecentUseItem({
  item,
  isRemove = false,
  tenantId = vuexBridge.getTenantId(),
  callback,
}: RecentUse) {
  if (!item || !tenantId) return
  if (isRemove || isNavMenuItem(item)) await recentUseDao.deleteRecentUseItem({ tenantId, itemId: item.id })
  else await recentUseDao.insertOrUpdateRecentUse({ tenantId, items: [item] })
  if (!callback) return
  const list = await getRecentApplications(tenantId)
  callback({ [tenantId]: isRemove ? list : filterRecentUseByNav(list) })
}

export const clearTenantRecentUse = () =>
  recentUseDao.clearRecentUse({ tenantId: vuexBridge.getTenantId() ?? '' })
