/*
 * Mounts the list of recent conversations over a test database with six saved records. Four have
 * to appear, the newest first, and the group that was left has to go from the database. After that
 * a chosen row and a click elsewhere both have to close the list.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, useUserStore } from '#web/base'
import { saveRecentUseItem } from '#web/shared/recentUse'
import RecentChats from './RecentChats.vue'

it('lists the conversations of the last time, and forgets groups that the user has left', async () => {
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', tenant_id: 't1' } })
  const file = openDatabase()
  connectDatabase(file.host)
  const { cache } = createTestCache({ DBManager: file.DBManager })
  // 'open' is in the cache, 'stored' in the database alone and 'left' in neither, so isGone is
  // tried on all three.
  cache.getGroupManager().updateCache({ id: 'open', name: '产品群' })
  await file.DBManager.digest.insertGropinfo({ id: 'stored', name: '旧群' })
  for (const [id, type, name] of [
    ['stored', 'groupchat', '旧群'],
    ['left', 'groupchat', '已退出'],
    ['1002', 'chat', 'A&amp;B'],
    ['open', 'groupchat', '它从前的名字'],
    ['app', 'app', '审批'],
    ['1001', 'chat', '张三'],
  ]) {
    await saveRecentUseItem({ item: { id: id!, type, name } })
    // Keeps the saved records apart in time, as the list is ordered by it.
    await new Promise(done => setTimeout(done, 2))
  }

  const view = mount(RecentChats, { attachTo: document.body })
  const names = () => view.findAll('.name').map(name => name.text())
  const button = view.get('.recently-use')
  await button.trigger('click')
  const patience = { timeout: 20_000 }
  await vi.waitFor(() => expect(names()).toEqual(['张三', '产品群', 'A&B', '旧群']), patience)
  // loadRecentChats does not wait for the removal, so the row may outlive the first showing of the
  // list.
  await vi.waitFor(
    () => expect(file.rows("SELECT id FROM recentUse WHERE itemId = 'left'")).toEqual([]),
    patience,
  )

  const opened = vi.fn()
  $eventbus.$on('goToMessage', opened)
  // Index 1 is the second row, the group 'open'.
  await view.findAll('.row')[1]!.trigger('click')
  expect(opened).toHaveBeenCalledExactlyOnceWith({ id: 'open', type: 'groupchat', stick: true })
  expect(names()).toEqual([])

  await button.trigger('click')
  // No waiting this time: the rows have to be there right after the click.
  expect(names()).toHaveLength(4)
  document.body.click()
  await flushPromises()
  expect(names()).toEqual([])
  view.unmount()
  file.close()
})
