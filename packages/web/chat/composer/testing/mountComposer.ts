import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { nextTick } from 'vue'
import { vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { defaultUserSetting } from '#common/userSetting'
import { ServiceError, serviceApi } from '#http'
import type { Peer } from '#im/cache'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore, recordChanged, useUserStore } from '#web/base'
import type { ComposerHandle, ComposerProps } from '#web/message/writing/records'
import FsEditer from '../FsEditer.vue'
import type { useIntake } from '../intake/useIntake'

const noAnswer = new ServiceError({ code: 'ERR_NETWORK', message: '网络异常' })

interface Wire {
  contentType: number
  to: string
  content: string
}

/**
 * The composer of member 1001 in the chat with 1002. `type` and `press` play the keyboard, `open` the pane that shows
 * another conversation. `sent` are the messages that have left since the last look.
 */
export async function mountComposer(given: Partial<ComposerProps> = {}) {
  document.body.replaceChildren()
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', name: '张三', tenant_id: 'home' } })
  useUserStore().update_user_setting(defaultUserSetting)
  vi.stubGlobal('requestIdleCallback', () => 0)
  vi.stubGlobal('cancelIdleCallback', () => {})
  vi.spyOn(serviceApi.sticker, 'getAvailableAlbums').mockResolvedValue(noAnswer)
  const checkURLSafe = vi.spyOn(serviceApi.pile, 'checkURLSafe').mockReset()

  const world = createTestCache({
    surroundings: { page: { changed: recordChanged, changedList: recordChanged } },
  })
  const { sendMessage, sendTextMessage, sendExpression } = world.chat.managers.message
  Object.assign(world.answers.chat, { sendMessage, sendTextMessage, sendExpression })
  const people: Record<string, string> = { 1001: '张三', 1002: '李四', 1003: '王五', 1004: 'Li Na' }
  for (const [id, name] of Object.entries(people)) world.cache.getRosterManager().updateCache({ id, name })
  const group = world.cache.getGroupManager().updateCache({
    id: 'g1',
    name: '项目组',
    spaceId: '7',
    members: Object.keys(people).map((id, index) => ({ id, joinDate: index })),
  })!

  const peerOf = (id: string): Peer | undefined =>
    id === 'g1' ? group : world.cache.getRosterManager().get(id)
  const placeOf = (id: string) => ({ id, type: id === 'g1' ? 'groupchat' : 'chat', entity: peerOf(id) })
  const view = mount(FsEditer, {
    attachTo: document.body,
    props: { ...placeOf('1002'), canSendMsg: true, visible: true, ...given },
  })
  await nextTick()
  const root = view.get('.ql-editor')

  return {
    ...world,
    group,
    view,
    checkURLSafe,
    handle: view.vm as unknown as ComposerHandle & Pick<ReturnType<typeof useIntake>, 'onSelectFiles'>,
    root,
    text: () => (root.element as HTMLElement).innerText,
    type: async (text: string) => {
      $eventbus.$emit('addContent', text)
      await nextTick()
    },
    async press(keyCode: number, modifiers: KeyboardEventInit = {}) {
      const event = new KeyboardEvent('keydown', {
        keyCode,
        bubbles: true,
        cancelable: true,
        ...modifiers,
      } as KeyboardEventInit)
      root.element.dispatchEvent(event)
      await nextTick()
      return event.defaultPrevented
    },
    open: (id: string) => view.setProps(placeOf(id)),
    async sent() {
      await world.pass(1000)
      return world.server.link.takeSent().map(({ content }) => {
        const { contentType, to, content: body } = content as Wire
        return {
          contentType,
          to: to.split(/[.@]/)[0],
          ...(JSON.parse(body) as { content: string; atuser?: string[] }),
        }
      })
    },
  }
}

export type TestComposer = Awaited<ReturnType<typeof mountComposer>>
