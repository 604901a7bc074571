import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { clearTenantRecentUse, getRecentChats, saveRecentUseItem } from './recentUse'
import { connectStore } from '#web/base/store/connectStore'
import { useTenantStore } from '#web/base/store/tenant'
import { useUserStore } from '#web/base/store/user'

let now = 0
let database: ReturnType<typeof openDatabase>
beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', tenant_id: 't1' } })
  database = openDatabase()
  connectDatabase({ ...database.host, clock: { ...database.host.clock, now: () => ++now } })
})
afterEach(() => database.close())

const idsAfter = async (use: Parameters<typeof saveRecentUseItem>[0]) => {
  let ids: string[] | undefined
  const callback = ({ t1 = [] }: Record<string, { id: string }[]>) => void (ids = t1.map(({ id }) => id))
  await saveRecentUseItem({ ...use, callback })
  return ids
}

it('remembers applications and chats apart, and none that the navigation offers', async () => {
  await saveRecentUseItem({ item: { id: 'g1', type: 'groupchat' } })
  expect(await idsAfter({ item: { id: 'survey' } })).toEqual(['survey'])
  expect(await idsAfter({ item: { id: 'training' } })).toEqual(['training', 'survey'])
  expect((await getRecentChats()).map(({ id }) => id)).toEqual(['g1'])

  const entry = { serviceCode: 'survey', name: '', id: '9' }
  useTenantStore().updateNavmenu({
    navMenu: { tenantMenuList: [], personalMenuList: [entry], sysMenuList: [] },
  })
  expect(await idsAfter({ item: { id: 'expenses' } })).toEqual(['expenses', 'training'])
  expect(await idsAfter({ item: { id: '9', serviceCode: 'x' } })).toEqual(['expenses', 'training'])
  expect(await idsAfter({ item: { id: 'training' }, isRemove: true })).toEqual(['expenses', 'survey'])

  await clearTenantRecentUse()
  expect(database.rows('SELECT * FROM recentUse')).toEqual([])
})
