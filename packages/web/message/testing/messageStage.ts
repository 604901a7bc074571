/*
 * Builds the world that tests of message rows run in: an empty page, a fresh store with a
 * logged-on user, a shell, and a cache with people and a group. The store comes first, because the
 * cache reports its changes to the page through `recordChanged`. A test then makes messages with
 * `message`, mounts them with `draw`, and calls `settle` before it looks at what a change did to
 * the page. Each call starts from scratch, so tests share no messages.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { nextTick } from 'vue'
import { vi } from 'vitest'
import { fakeShell } from '#common/testing/fakeShell'
import { defaultUserSetting } from '#common/userSetting'
import { KWIMCache } from '#im/cache'
import type { GivenMessageData } from '#im/cache/messages/message'
import { createTestCache } from '#im/cache/testing/testCache'
import type { MessageUpdate } from '#im/cache'
import { connectStore, recordChanged, useUserStore } from '#web/base'
import FsMessageItem from '../FsMessageItem.vue'
import type { MessageRowProps } from '../records'

/** Member 1001 (张三) in a chat with 1002 (李四) and in the group g1 with both and 1003 (王五). */
export function messageStage() {
  // Rows are mounted into the body, so leftovers of an earlier test would still be found by
  // queries on the document.
  document.body.replaceChildren()
  // Must be active before `connectStore` and `useUserStore`, which would otherwise find no store
  // or an earlier one.
  setActivePinia(createPinia())
  connectStore()
  const token = { token: 'T', vlt_user_id: 'v1' }
  useUserStore().update_userinfo({
    userInfo: { member_id: '1001', name: '张三', tenant_id: 'home', ...token },
  })
  useUserStore().update_user_setting(defaultUserSetting)
  const shell = fakeShell({ 'win-isFocused': () => true, 'clipboard-writeText': () => undefined })
  const sendToPreview = vi.fn()
  vi.stubGlobal('korvane', { ...shell.korvane, dataSync: { sendToPreview } })
  vi.stubGlobal('renderer', shell.renderer)

  const world = createTestCache({
    surroundings: { page: { changed: recordChanged, changedList: recordChanged } },
  })
  const people = { 1001: '张三', 1002: '李四', 1003: '王五' }
  for (const [id, name] of Object.entries(people)) world.cache.getRosterManager().updateCache({ id, name })
  const group = world.cache
    .getGroupManager()
    .updateCache({ id: 'g1', name: '项目组', members: Object.keys(people).map(id => ({ id })) })!

  // Gives every message of a stage its own id and a rising version: `m1` with 1, then `m2` with 2.
  let count = 0
  const parties = {
    mine: { type: 'chat', from: '1001', to: '1002' },
    theirs: { type: 'chat', from: '1002', to: '1001' },
    mineInGroup: { type: 'groupchat', from: { room: 'g1', roster: '1001' }, to: '1001' },
    theirsInGroup: { type: 'groupchat', from: { room: 'g1', roster: '1002' }, to: '1001' },
  } satisfies Record<string, MessageUpdate>

  // Later spreads win. Fields in `data` are merged over the default text content, whereas a `data`
  // inside `given` replaces the merged object as a whole.
  function message(from: keyof typeof parties, data: GivenMessageData = {}, given: MessageUpdate = {}) {
    count++
    return KWIMCache.getMessageManager().updateCache({
      id: `m${count}`,
      ...parties[from],
      sessionVersion: count,
      dateline: KWIMCache.clock.now(),
      sendState: 'none',
      data: { contentType: 2, content: '你好', ...data },
      ...given,
    })!
  }

  return {
    ...world,
    shell,
    sendToPreview,
    group,
    message,
    draw: (props: MessageRowProps) => mount(FsMessageItem, { attachTo: document.body, props }),
    /** Lets the cache tell of its changes, and the page draw them. */
    async settle(duration = 20) {
      // The cache has to report first; the next tick then lets Vue draw what was reported.
      await world.pass(duration)
      await nextTick()
    },
    /** The items of the open menu. A line between them is "-". */
    menu: () =>
      [...document.querySelectorAll<HTMLElement>('#contextMenuId :is(button, hr)')].map(
        item => item.textContent?.trim() || '-',
      ),
  }
}
