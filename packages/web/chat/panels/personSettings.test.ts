/*
 * Mounts the settings of a chat with one other party and checks what they show for each kind of
 * party, and what their clicks ask for. Each test gets new stores, in which the user is 1001, and
 * a new cache with a colleague, an assistant under the user's own id and an agent. The name card
 * and the group chat dialog are mocks, as just the calls to them matter.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { LaunchGroupChatOptions, NameCardOptions } from '#common/actions/contacts'
import { pageActions } from '#common/pageActions'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore, useMainStore, useUserStore } from '#web/base'
import PersonSettings from './PersonSettings.vue'

/**
 * The mocks outlive the tests, so their calls are cleared after each one.
 */
const showNameCard = vi.fn<(options: NameCardOptions) => { close(): void }>()
const launchGroupChat = vi.fn<(options: LaunchGroupChatOptions) => { close(): void }>()
pageActions.showNameCard.ownedBy(async () => showNameCard)
pageActions.openLaunchGroupChatDialog.ownedBy(async () => launchGroupChat)

let panel: ReturnType<typeof mount> | undefined
afterEach(() => {
  // The panel hangs in the document's body and would otherwise still be there for the next test.
  panel?.unmount()
  vi.clearAllMocks()
})
beforeEach(() => {
  // The store has to be active first: the calls below look up the active one.
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', name: '张三', vlt_user_id: 'u1001' } })
})

function open(id: string, type: string, canSendMsg = true) {
  const test = createTestCache()
  // The angle brackets in the name must come out as text rather than as markup.
  test.cache
    .getRosterManager()
    .updateCache({ id: '2001', name: '李四 <1>', vltUserId: 'u2001', loadedInfo: true })
  test.cache.getAssistantManager().updateCache({ id: '1001' })
  test.cache
    .getPubAccountManager()
    .updateCache({ id: 'claw_7', name: '报表助手', description: '会做报表', loadedInfo: true })
  // Attached to the body, so that clicks travel up to the document as on a page.
  panel = mount(PersonSettings, { props: { id, type, canSendMsg }, attachTo: document.body })
  return { ...test, panel }
}

// `there` follows the order of the texts looked for below, with `card` last if a click on the face
// opened the name card.
it.each<[who: string, id: string, type: string, canSendMsg: boolean, there: string[]]>([
  ['a colleague', '2001', 'chat', true, ['李四 <1>', '发起群聊', 'card']],
  ['somebody who takes no messages', '2001', 'chat', false, ['李四 <1>', 'card']],
  ['oneself', '1001', 'chat', true, ['文件传输助手']],
  ['an agent', 'claw_7', 'pubaccount', true, ['报表助手', '会做报表']],
])('shows for %s what there is', async (_who, id, type, canSendMsg, there) => {
  const { panel, askedFor } = open(id, type, canSendMsg)
  await panel.get('.face').trigger('click')
  // Page actions get their owner through a promise; a turn of the event loop lets the card's call
  // arrive.
  await new Promise(done => setTimeout(done))
  const texts = ['李四 <1>', '文件传输助手', '报表助手', '会做报表', '发起群聊'].filter(text =>
    panel.text().includes(text),
  )
  expect([...texts, ...(showNameCard.mock.calls.length ? ['card'] : [])]).toEqual(there)
  await panel.get('[role="switch"]').trigger('click')
  expect(askedFor('stick')).toMatchObject([{ to: id, type }])
})

it('starts a group chat at once for a quick command, whose own click closes nothing', async () => {
  // Set before the panel is mounted, because `useClosingClick` reads the command once, at setup,
  // and then lets clicks count 1000 ms later.
  useMainStore().update_shortcut_command('drumlet://join')
  const { panel } = open('2001', 'chat')
  await vi.waitFor(() => expect(launchGroupChat).toHaveBeenCalled())
  const [{ selectedMemberArr }] = launchGroupChat.mock.calls[0]!
  // The user himself comes first, then the other party, who cannot be left out.
  expect(selectedMemberArr).toMatchObject([{ vltUserId: 'u1001' }, { member_id: '2001', isRequired: true }])
  // The command is used up, so that the next panel does not start another group chat.
  expect(useMainStore().shortcutCommand).toBe('')
  document.body.click()
  expect(panel.emitted('close')).toBeUndefined()
})
