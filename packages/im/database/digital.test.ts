/*
 * Runs the digital staff methods against a database opened anew for each test. Rows of two tenants
 * are stored, those of one are deleted and written again, and the reads by tenant, by permission
 * and by name are compared.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openDatabase } from './testing/openDatabase'

let database: ReturnType<typeof openDatabase>
beforeEach(() => void (database = openDatabase()))
afterEach(() => database.close())

test('digital staff of a tenant are replaced, and found by name when the user may use them', async () => {
  const { digital } = database.DBManager
  const ofTenant = { tenantId: 't1' }
  await digital.insertOrUpdateDigitals({
    tenantId: 't2',
    data: { staffId: 1, name: 'other', isPermission: 1 },
  })
  await digital.insertOrUpdateDigitals({ ...ofTenant, data: { staffId: 1 } })
  // The delete is not awaited, so the counts below hold only if it runs before the insert that
  // follows.
  void digital.deleteTenantDigitals(ofTenant)
  await digital.insertOrUpdateDigitals({
    ...ofTenant,
    data: [
      { staffId: 42, name: '50% 报表', avatar: 'a.png', isPermission: 1, responsibility: '报表' },
      { staffId: 43, name: '50 报表', isPermission: 1 },
      { staffId: 44 },
    ],
  })
  const full = {
    id: 't1#42',
    tenantId: 't1',
    staffId: '42',
    name: '50% 报表',
    avatar: 'a.png',
    isPermission: 1,
  }
  const found = [{ ...full, responsibility: '报表' }]
  // The percent sign is matched as a plain character: "50 报表" is usable too, but is not found.
  expect(await digital.queryTenantPermissDigitals({ ...ofTenant, keyword: '50%' })).toEqual(found)
  expect(await digital.queryTenantPermissDigitals(ofTenant)).toHaveLength(2)
  expect(await digital.getTenantPermissDigitals(ofTenant)).toHaveLength(2)
  expect(await digital.getTenantDigitals(ofTenant)).toHaveLength(3)
  expect(await digital.getTenantDigitals({ tenantId: '' })).toBeUndefined()
  expect(await digital.getTenantDigitals({ tenantId: 't2' })).toHaveLength(1)
})
