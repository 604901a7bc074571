import type { Row } from '#constant/dbSchema'
import type { RecentUseItem } from '#common/vuexBridge'
import type { DatabaseTools } from './host'
import { report } from './outcome'
import { allOf, isOneOf } from './statements'

interface OfTenant {
  tenantId: string
}

interface RecentUseQuery extends OfTenant {
  limit?: number
  /** Only these kinds; the other list then counts for nothing. */
  itemTypes?: readonly string[]
  excludeItemTypes?: readonly string[]
}

/** What the user opened last: applications, assistants and conversations. */
export const recentUse = ({ dbClient, manager, clock }: DatabaseTools) => ({
  /** Records a use just now. */
  async insertOrUpdateRecentUse({ tenantId, items }: OfTenant & { items: readonly RecentUseItem[] }) {
    if (!tenantId || !Array.isArray(items)) return
    const data = (items as readonly RecentUseItem[]).map(item => ({
      id: `${tenantId}_${item.id}`,
      itemId: item.id || '',
      itemType: item.type || 'app',
      name: item.name || '',
      icon: item.icon || item.logo || item.avatar || item.serviceIcon || '',
      serviceCode: item.serviceCode || item.id || '',
      tenantId,
      timestamp: clock.now(),
    }))
    await report(() => manager.insert({ tableName: 'recentUse', data }))
  },

  /** The latest first. */
  async getMemberRecentUse({
    tenantId,
    limit = 10,
    itemTypes = [],
    excludeItemTypes = [],
  }: RecentUseQuery): Promise<RecentUseItem[]> {
    if (!tenantId) return []
    const only = isOneOf('itemType', 'type', itemTypes.length ? itemTypes : excludeItemTypes)
    const { sql, values } = allOf([
      { sql: 'tenantId = @tenantId', values: { tenantId } },
      itemTypes.length ? only : { ...only, sql: `NOT ${only.sql}` },
    ])
    const find = () =>
      dbClient.allOrFail<StoredRecentUse>(
        `SELECT * FROM recentUse WHERE ${sql} ORDER BY timestamp DESC LIMIT @limit`,
        { ...values, limit },
      )
    const rows = await report(find, {}, { message: '获取最近使用记录失败', extra: { tenantId } })
    return (rows ?? []).map(toItem)
  },

  async clearRecentUse({ tenantId }: OfTenant) {
    if (!tenantId) return
    const clear = () => dbClient.execDelete('DELETE FROM recentUse WHERE tenantId = @tenantId', { tenantId })
    return report(clear, {}, { message: '清空最近使用记录失败', extra: { tenantId } })
  },

  async deleteRecentUseItem({ tenantId, itemId }: OfTenant & { itemId: string }) {
    if (!tenantId || !itemId) return
    const sql = 'DELETE FROM recentUse WHERE tenantId = @tenantId AND itemId = @itemId'
    const failure = { message: '删除最近使用记录失败', extra: { tenantId, itemId } }
    return report(() => dbClient.execDelete(sql, { tenantId, itemId }), {}, failure)
  },
})

type StoredRecentUse = { [Column in keyof Row<'recentUse'>]: NonNullable<Row<'recentUse'>[Column]> }

const toItem = ({ itemId, itemType, name, icon, serviceCode, timestamp }: StoredRecentUse) => ({
  id: itemId,
  type: itemType,
  name,
  icon,
  logo: icon,
  avatar: icon,
  serviceIcon: icon,
  serviceCode,
  timestamp,
})
