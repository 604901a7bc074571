/*
 * Mounts MessageAggregate over staged messages and checks who is named in which order, when the
 * user may join in, and what forwarding and deleting do. Results are read from the page, from
 * $eventbus and from spies on the message manager, whose forwarding and removal are replaced. The
 * stage is built anew before each test.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { messageStage } from '../testing/messageStage'
import MessageAggregate from './MessageAggregate.vue'

let stage: ReturnType<typeof messageStage>
beforeEach(() => {
  stage = messageStage()
})

const from = (roster: string, dateline: number) =>
  stage.message('theirsInGroup', { content: 'ok' }, { from: { room: 'g1', roster }, dateline })
const show = (messages: ReturnType<typeof from>[], given = {}) =>
  mount(MessageAggregate, {
    attachTo: document.body,
    props: { messages, canInsert: true, mayWrite: true, ...given },
  })
const heard = (event: 'sendMessageByAdd' | 'goToMessage' | 'showDetailRecord') => {
  const heard = vi.fn()
  $eventbus.$on(event, heard)
  return heard
}

it('names who said it and how often, the user first, and lets him join in once', async () => {
  const sent = heard('sendMessageByAdd')
  // 1002 speaks twice, last at 7, and 1003 once at 6. So 李四 stands first with x2, 王五 follows
  // without a count, and the total is x3.
  const others = [from('1002', 5), from('1003', 6), from('1002', 7)]
  const item = show(others)
  expect(item.get('.who').text()).toMatch(/^x3.*李四x2.*王五$/)
  await item.get('.add-one').trigger('click')
  expect(sent.mock.calls).toEqual([['ok']])

  // The user's own message is the oldest, at 4, yet he comes first: participantsOf ranks him with
  // Infinity instead of his dateline.
  await item.setProps({ messages: [...others, from('1001', 4)] })
  expect(item.get('.who').text()).toMatch(/^x4.*张三.*李四x2.*王五$/)
  const isOffered = () => !item.get<HTMLButtonElement>('.add-one').element.disabled
  expect(isOffered()).toBe(false)
  // Props stay from one setProps to the next, so the last case sets canInsert back to true to test
  // mayWrite alone. Only the first case, without keys, expects the button to be enabled.
  for (const given of [{}, { canInsert: false }, { canInsert: true, mayWrite: false }]) {
    await item.setProps({ messages: others, ...given })
    expect(isOffered()).toBe(!Object.keys(given).length)
  }
})

it('sends one copy on, opens the only target, and deletes a run after a question', async () => {
  const opened = heard('goToMessage')
  // The target has a member_id but no id, so the jump below has to fall back to the member.
  pageActions.pickForwardTargets.ownedBy(async () => () => [{ member_id: '1003', type: 'chat' }])
  pageActions.sendForwardNote.ownedBy(async () => () => {})
  const messages = KWIMCache.getMessageManager()
  // The callback names one before its declaration; that works because it runs only after the
  // click, when one has its value.
  const forward = vi.spyOn(messages, 'forwardMessage').mockImplementation(({ success }) => success?.(one))
  const remove = vi.spyOn(messages, 'removeMessage').mockReturnValue()
  const one = stage.message('theirs', { content: 'ok' })
  const item = show([
    one,
    stage.message('mine', { content: 'ok' }),
    stage.message('theirs', { content: 'ok' }),
  ])
  await item.trigger('mouseenter')
  await item.get('[aria-label="转发"]').trigger('click')
  await flushPromises()
  expect(forward).toHaveBeenCalledOnce()
  expect(opened.mock.calls).toEqual([[{ id: '1003', type: 'chat', stick: true }]])

  await item.get('[aria-label="更多"]').trigger('click')
  expect(stage.menu()).toEqual(['转发', '复制', '删除'])
  // Takes the last button with this text in the document, so that an earlier one with the same
  // label is not pressed.
  const press = (text: string) =>
    [...document.querySelectorAll('button')].findLast(button => button.textContent?.trim() === text)?.click()
  press('删除')
  expect(remove).not.toHaveBeenCalled()
  press('确定')
  // All three messages go, the user's own among them, although forwarding took just one.
  expect(remove.mock.calls[0]?.[0].packetIds).toHaveLength(3)
})
