/*
 * Builds a small world for tests of the conversation list: stores, a shell, a cache with a few
 * members and one group, and a router kept in memory. The stores come first, because the user info
 * is written to them before the cache is made. The result adds helpers that create conversations
 * and messages in that cache's terms.
 */
import { createPinia, setActivePinia } from 'pinia'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { Component } from 'vue'
import { fakeShell } from '#common/testing/fakeShell'
import type { DigestUpdate } from '#im/cache'
import type { IMDigest } from '#im/cache/digests/digest'
import { IMMessage } from '#im/cache/messages/message'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore, recordChanged, useUserStore } from '#web/base'
import { addressQuery } from '#web/base/pageQuery'

type Data = IMMessage['data']

/** Member 1001 among 李四 (1002), 王五 (1003) and the group 销售部 (g1), and a router with `page` for the conversations. */
export async function createTestList(page: Component, given: Parameters<typeof createTestCache>[0] = {}) {
  // A new pinia for each call keeps one test's state from the next, and has to be active before
  // any store is used.
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', tenant_id: 't' } })
  // The shell reads this object anew at each question, so a test can change isFocused on the
  // returned window afterwards.
  const window = { isFocused: true }
  const shell = fakeShell({ 'win-isFocused': () => window.isFocused })
  Object.assign(globalThis, { korvane: shell.korvane })
  const world = createTestCache({
    ...given,
    surroundings: { page: { changed: recordChanged, changedList: recordChanged } },
  })
  const { cache } = world
  const names: Record<string, string> = { 1001: '张三', 1002: '李四', 1003: '王五' }
  for (const [id, name] of Object.entries(names)) {
    cache.getRosterManager().updateCache({ id, name, loadedInfo: true })
  }
  cache.getGroupManager().updateCache({ id: 'g1', name: '销售部', loadedInfo: true })

  const router = createRouter({
    history: createMemoryHistory(),
    stringifyQuery: addressQuery,
    routes: [
      { path: '/main/im/:id/:type/:status', name: 'IM', component: page },
      { path: '/:section*', component: { render: () => 'elsewhere' } },
    ],
  })
  // Starts on the conversation route with zeros in all three places, so address() gives 0/0/0
  // until something navigates.
  await router.push('/main/im/0/0/0')

  return {
    ...world,
    window,
    router,
    // Gives id, type and status without the route's prefix. In the helpers below an id that begins
    // with g means a group, so message('g1', 2) has the id g1-2, the type groupchat and a dateline
    // of 2000.
    address: () => router.currentRoute.value.path.replace('/main/im/', ''),
    /** Changes a conversation, or begins one. */
    update: (id: string, update: DigestUpdate = {}) =>
      cache.getDigestManager().updateCache({
        id,
        type: id.startsWith('g') ? 'groupchat' : 'chat',
        ...update,
      }) as IMDigest,
    /** Message n, by 李四 unless it says otherwise. */
    message: (id: string, n: number, data: Data = {}, from = '1002') =>
      new IMMessage({
        id: `${id}-${n}`,
        type: id.startsWith('g') ? 'groupchat' : 'chat',
        from: id.startsWith('g') ? { room: id, roster: from } : from,
        to: '1001',
        sessionVersion: n,
        dateline: n * 1000,
        data: { content: `第${n}条`, contentType: 2, ...data },
      }),
  }
}
