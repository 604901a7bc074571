import { afterEach, beforeEach, expect, test } from 'vitest'
import { systemClock } from '#common/clock'
import { recentUse } from './recentUse'
import { openDatabase } from './testing/openDatabase'

let now = 0
let database: ReturnType<typeof openDatabase>
let dao: ReturnType<typeof recentUse>
beforeEach(() => {
  now = 1
  database = openDatabase({ clock: { ...systemClock, now: () => now++ } })
  const { host, dbClient, DBManager } = database
  dao = recentUse({ ...host, dbClient, manager: DBManager.manager })
})
afterEach(() => database.close())

const ofTenant = { tenantId: 't1' }
const recent = async (query = {}) =>
  (await dao.getMemberRecentUse({ ...ofTenant, ...query })).map(({ id }) => id)

test('what was used last comes first, each item once for each tenant', async () => {
  await dao.insertOrUpdateRecentUse({ ...ofTenant, items: [{ id: 'a', logo: 'a.png' }, { id: 'b' }] })
  await dao.insertOrUpdateRecentUse({ tenantId: 't2', items: [{ id: 'a' }] })
  void dao.insertOrUpdateRecentUse({ ...ofTenant, items: [{ id: 'a', avatar: 'new.png', name: 'A' }] })
  const icon = 'new.png'
  expect(await dao.getMemberRecentUse(ofTenant)).toMatchObject([
    {
      id: 'a',
      type: 'app',
      name: 'A',
      icon,
      logo: icon,
      avatar: icon,
      serviceIcon: icon,
      serviceCode: 'a',
      timestamp: now - 1,
    },
    { id: 'b', icon: '' },
  ])
  await dao.deleteRecentUseItem({ ...ofTenant, itemId: 'b' })
  await dao.deleteRecentUseItem({ ...ofTenant, itemId: '' })
  expect(await recent()).toEqual(['a'])
  await dao.clearRecentUse(ofTenant)
  expect(await recent()).toEqual([])
  expect(await recent({ tenantId: 't2' })).toEqual(['a'])
})

test('the list is short, and of the kinds asked for', async () => {
  const types = ['chat', 'groupchat', 'AIAgent', undefined]
  const items = Array.from({ length: 12 }, (_, index) => ({ id: `i${index}`, type: types[index % 4] }))
  await dao.insertOrUpdateRecentUse({ ...ofTenant, items })
  expect(await recent()).toHaveLength(10)
  expect(await recent({ limit: 2 })).toEqual(['i11', 'i10'])
  expect(await recent({ itemTypes: ['chat'], excludeItemTypes: ['chat'] })).toEqual(['i8', 'i4', 'i0'])
  expect(await recent({ excludeItemTypes: ['chat', 'groupchat', 'app'] })).toEqual(['i10', 'i6', 'i2'])
  expect(await recent({ tenantId: '' })).toEqual([])
  database.engine.connection.exec('DROP TABLE recentUse')
  expect(await recent()).toEqual([])
})
