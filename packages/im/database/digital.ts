/*
 * Stores the digital staff of each tenant in one table and reads them back by tenant. The reads
 * share one select that begins with the tenant's condition and adds permission and name conditions
 * as needed. Without a tenant id nothing is read, written or deleted.
 */
import type { Row } from '#constant/dbSchema'
import type { DatabaseTools } from './host'
import { report } from './outcome'
import { allOf, contains } from './statements'
import { listOf, numberOf, columnText } from './values'

export interface DigitalRecord {
  staffId: string | number
  avatar?: string
  name?: string
  /** 1: the user may use it. */
  isPermission?: number | boolean
  responsibility?: string
}

export type StoredDigital = Row<'digitals'> & { id: string; name: string }

interface OfTenant {
  tenantId: string
}

/** Digital staff. */
export function digital({ dbClient, manager }: DatabaseTools) {
  // Resolves to undefined, not to an empty list, when the tenant id is empty. A condition may be
  // false, as for an empty keyword, which then leaves the usable staff unfiltered.
  async function select({ tenantId }: OfTenant, ...conditions: Parameters<typeof allOf>[0]) {
    if (!tenantId) return
    const { sql, values } = allOf([{ sql: 'tenantId = @tenantId', values: { tenantId } }, ...conditions])
    return dbClient.all<StoredDigital>(`SELECT * FROM digitals WHERE ${sql}`, values)
  }

  return {
    /** Replaces whole rows. */
    async insertOrUpdateDigitals({
      tenantId,
      data,
    }: OfTenant & { data: DigitalRecord | readonly DigitalRecord[] }) {
      if (!data || !tenantId) return
      const rows = listOf(data).map(staff => toDigitalRow(staff, tenantId))
      await report(() => manager.insert({ tableName: 'digitals', data: rows }))
    },

    getTenantDigitals: (given: OfTenant) => select(given),
    getTenantPermissDigitals: (given: OfTenant) => select(given, usable),
    /** Those whom the user may use, by a part of their names. */
    queryTenantPermissDigitals: ({ keyword = '', ...given }: OfTenant & { keyword?: string }) =>
      select(given, usable, keyword !== '' && contains('name', 'keyword', keyword)),

    async deleteTenantDigitals({ tenantId }: OfTenant) {
      if (tenantId)
        return dbClient.execDelete('DELETE FROM digitals WHERE tenantId = @tenantId', { tenantId })
    },
  }
}

const usable = 'isPermission = 1'

/**
 * The key joins both ids: staff 42 of tenant t1 becomes "t1#42". Two tenants can thus have the
 * same staff id without replacing each other's rows.
 */
const toDigitalRow = (staff: DigitalRecord, tenantId: string) => ({
  id: `${tenantId}#${staff.staffId}`,
  tenantId,
  staffId: staff.staffId,
  avatar: columnText(staff.avatar),
  name: columnText(staff.name),
  isPermission: numberOf(staff.isPermission),
  responsibility: columnText(staff.responsibility),
})
