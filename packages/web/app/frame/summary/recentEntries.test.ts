/*
 * Runs the list of recently used entries over a test database and a test cache. Five records are
 * stored before useRecentEntries is mounted, and the list has to stay empty while no application
 * or assistant is known. Then the caches are filled, an event asks for another reading, and the
 * names are compared in two languages.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectDatabase, recentUseDao } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, useCommonStore, useUserStore } from '#web/base'
import { AppCache } from '#web/shared/applications/appCache'
import { useRecentEntries } from './recentEntries'

let database: ReturnType<typeof openDatabase>
let cache: ReturnType<typeof createTestCache>['cache']
beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', tenant_id: 't1' } })
  cache = createTestCache().cache
  database = openDatabase()
  connectDatabase(database.host)
})
afterEach(() => database.close())

it('lists what can still be opened, by its name in the page’s language', async () => {
  const items = [
    { id: 'survey' },
    { id: 'gone' },
    { id: 'ipa_1', type: 'AIAgent', serviceCode: 'ipa_1' },
    { id: 'ipa_2', type: 'AIAgent' },
    { id: 'g1', type: 'groupchat' },
  ]
  await recentUseDao.insertOrUpdateRecentUse({ tenantId: 't1', items })
  let entries!: ReturnType<typeof useRecentEntries>
  const view = mount({ setup: () => ((entries = useRecentEntries()), () => null) })
  // An empty list proves nothing until the records were asked for, so the test first waits for the
  // query itself.
  await vi.waitFor(() => expect(database.calls.some(({ sql }) => sql.includes('FROM recentUse'))).toBe(true))
  await flushPromises()
  expect(entries.value).toEqual([])

  AppCache.updateCache({
    id: 'survey',
    serviceCode: 'survey',
    serviceNameMultiLangText: '{"en_US":"Surveys"}',
  })
  cache.getPubAccountManager().updateCache({ id: 'ipa_1', name: '小助手' })
  cache.getPubAccountManager().updateCache({ id: 'ipa_2', name: 'Not allowed' })
  // The account of 'ipa_2' is cached too, but its id is missing here, so assistantEntry drops it.
  // Of the five records two remain: 'survey' and 'ipa_1'.
  cache.getDigestManager().secretaryList = ['ipa_1']
  $eventbus.$emit('updateRecentUse')
  await vi.waitFor(() => expect(entries.value).toHaveLength(2))
  // Sorted by name, as the order of the two is not what is tested here.
  const shown = () => entries.value.map(({ name, routePath }) => `${name} ${routePath}`).toSorted()
  expect(shown()).toEqual(['小助手 /main/aiAgent', '应用 /main/commonNav'])
  // No event follows the change of language: the list has to give the new name by itself.
  useCommonStore().update_language({ alias: 'en_US' })
  expect(shown()).toEqual(['Surveys /main/commonNav', '小助手 /main/aiAgent'])
  view.unmount()
})
