/*
 * Mounts the unread list and the list of a custom group over a test cache and looks at the rows
 * that are drawn. The steps within a test build on each other: clicks, read versions and bus
 * events change the same mounted list, so their order matters.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { IMPubAccount } from '#im/cache/accounts/pubAccount'
import { useUserStore } from '#web/base'
import { writeCategories } from '#web/shared/categories/storedCategories'
import FsGroupAndChat from './FsGroupAndChat.vue'
import FsUnread from './FsUnread.vue'
import { createTestList } from './testing/createTestList'

enableAutoUnmount(afterEach)

let world: Awaited<ReturnType<typeof createTestList>>
beforeEach(async () => {
  world = await createTestList({ render: () => '' })
  useUserStore().update_user_setting({ digestGroupAiOpen: true, aiEnhance: true })
  // The number serves as version too, so 1005 is the newest and has the most unread messages, and
  // the rows come as 1005, 1003, 1002.
  for (const n of [2, 3, 5]) world.update(`100${n}`, { message: world.message(`100${n}`, n) })
})

/**
 * KeepAlive makes shown switch between active and inactive instead of destroying the page, so its
 * state lives on. The other props reach the page through $attrs.
 */
const open = (component: object, props = {}) =>
  mount(
    {
      components: { Page: component },
      template: '<KeepAlive><Page v-bind="$attrs" v-if="shown" /></KeepAlive>',
      props: ['shown'],
    },
    {
      props: { shown: true, ...props },
      global: { plugins: [world.router] },
    },
  )
const rowsOf = (list: ReturnType<typeof open>) =>
  list.findAll('.KW_IM-digest-item').map(row => row.attributes('data-id'))
const changed = async () => {
  $eventbus.$emit('unreadNumChanged', { unreadTotalNum: 0, unreadAiTotalNum: 0 })
  await flushPromises()
}

it('keeps the row of an unread conversation while it is read from here', async () => {
  const list = open(FsUnread)
  expect([rowsOf(list), list.get('.summary').text()]).toEqual([
    ['1005', '1003', '1002'],
    '您有3个未读消息会话生成摘要',
  ])
  await list.get('[data-id="1003"]').trigger('click')
  world.update('1003', { readedVersion: 3 })
  await changed()
  expect(world.address()).toBe('1003/chat/0')
  expect(rowsOf(list)).toEqual(['1005', '1003', '1002'])
  // Three rows are left but only two can be closed, now that 1003 has been read.
  expect(list.findAll('.close')).toHaveLength(2)

  const answer = vi.fn()
  $eventbus.$emit('getUnreadSession', answer, 'unread')
  // The row of 1003 is still on the screen, yet the answer leaves it out because nothing in it is
  // unread. The others run from 0, where nothing was read, to their newest version.
  expect(answer.mock.lastCall![0]).toEqual({
    1005: { chatId: '1005', type: 'chat', startVersion: 0, endVersion: 5 },
    1002: { chatId: '1002', type: 'chat', startVersion: 0, endVersion: 2 },
  })
  // Conversations named in the question are answered for even when they are read.
  $eventbus.$emit('getUnreadSession', answer, 'today', [{ businessId: '1003', businessType: 'chat' }])
  expect(Object.keys(answer.mock.lastCall![0])).toEqual(['1003'])

  // Only the conversation opened last keeps its place. Opening 1002 lets go of 1003, and 1002
  // stays although it is read as well.
  await list.get('[data-id="1002"]').trigger('click')
  world.update('1002', { readedVersion: 2 })
  await changed()
  expect(rowsOf(list)).toEqual(['1005', '1002'])
  // Leaving the page and coming back drops the kept row too, so only the unread 1005 is left.
  await list.setProps({ shown: false })
  await list.setProps({ shown: true })
  expect(rowsOf(list)).toEqual(['1005'])
})

it('shows the conversations of a group, those in folds too, and ignores others', async () => {
  const account = new IMPubAccount()
  void account.build({ id: 'news', name: '星河早报', group: '订阅号' } as never)
  world.cache.getPubAccountManager().set('news', account)
  world.cache.getDigestManager().updateCache({ id: 'news', type: 'pubaccount', dateline: 4000 })
  // The keys are the ids of the members, the values their types. The account is the newer of the
  // two and therefore comes first.
  const conditions = {
    type: 'custom',
    id: 'a',
    name: '客户',
    chatIdMap: { 1002: 'chat', news: 'pubaccount' },
  }
  const list = open(FsGroupAndChat, { current: '0', conditions })
  expect(rowsOf(list)).toEqual(['news', '1002'])

  // The event names a conversation outside the group. The list must not create a cache entry for
  // it, even though a type is given.
  $eventbus.$emit('updateDigestList', { id: 'stranger', type: 'chat' })
  expect(world.cache.getDigestManager().get('stranger')).toBeUndefined()

  const heard = vi.fn()
  $eventbus.$on('addCustomSessions', heard)
  await list.setProps({ conditions: { ...conditions, chatIdMap: {} } })
  await list.get('.link').trigger('click')
  expect(heard).toHaveBeenCalledWith(true, 'a', '客户', [])
  // The bus is shared, so the listener would otherwise outlive this test.
  $eventbus.$off('addCustomSessions', heard)

  const chatList = [{ businessId: '1003', businessType: 'chat' }]
  // The stored category has the same id as the conditions, and its members replace the empty map
  // from the props.
  writeCategories([{ id: 'a', code: 100, name: '客户', show: 1, chatList }])
  await flushPromises()
  expect(rowsOf(list)).toEqual(['1003'])
})
