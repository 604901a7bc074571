import { createPinia, setActivePinia } from 'pinia'
import { vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { fakeShell } from '#common/testing/fakeShell'
import { defaultUserSetting } from '#common/userSetting'
import { eventHandlers } from '#im/cache/intake/events'
import { onTransparentMessage } from '#im/cache/intake/pushes/index'
import { createTestCache } from '#im/cache/testing/testCache'
import type { ParsedMessage, Push } from '#im/client'
import type { GrowlRequest } from '#preload/localActionTypes'
import { connectStore, useUserStore } from '#web/base'
import { dataCallbacks } from '../dataCallbacks'
import type { Surroundings } from '#web/notification/surroundings'

type Arriving = Partial<Omit<ParsedMessage, 'data'>> & { data?: object }

/**
 * The main page of member 1001, who has a chat with 1002 and another window in front. `push` and `arrive` play the
 * message service.
 */
export function createTestPage(options: Parameters<typeof createTestCache>[0] = {}) {
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_user_setting(defaultUserSetting)
  const emitted = vi.spyOn($eventbus, '$emit')
  const shell = fakeShell({
    'win-isFocused': () => page.isFocused,
    'win-flashFrame': () => {},
    'browser.uploadLogs': () => 'ok',
  })
  const growls: GrowlRequest[] = []
  const page = { isFocused: false, open: undefined as { id: string; type: string } | undefined }
  const surroundings: Surroundings = {
    ask: shell.korvane.invoke,
    growl: request => void growls.push(request),
    isMac: false,
    isWin: false,
    openConversation: () => page.open,
    openFriendRequests: () => {},
  }

  const world = createTestCache(options)
  const { cache } = world
  cache.getRosterManager().updateCache({ id: '1002', name: '李四' })
  cache.callbacks = dataCallbacks(surroundings)
  cache.initCallbacks(cache.callbacks)
  const heard = () => {
    const events = emitted.mock.calls.map(call => [...call] as unknown[])
    emitted.mockClear()
    return events
  }

  return {
    ...world,
    page,
    surroundings,
    growls,
    shellCalls: shell.calls,
    /** The events since the last look. */
    heard,
    async push(category: string, attributes: Push['attributes'] = {}, from: Push['from'] = 'service') {
      const push = { id: crypto.randomUUID(), type: 'chat', from, to: '1001', category, attributes } as const
      onTransparentMessage(push)
      await world.pass()
    },
    async arrive(given: Arriving = {}) {
      const { from = '1002', sessionVersion = 1 } = given
      const dateline = sessionVersion * 1000
      const message = {
        id: `m${sessionVersion}`,
        type: 'chat',
        to: '1001',
        dateline,
        deleteMsg: false,
        ...given,
        from,
        sessionVersion,
        data: { content: '你好', contentType: 2, dateline, ...given.data },
      } as ParsedMessage
      const id = typeof from === 'string' ? from : from.room
      const lastMsg = { content: message.data.content }
      eventHandlers.onMessage(message, { id, lastMsg, contentType: 2, sessionVersion, dateline })
      await world.pass()
    },
  }
}
