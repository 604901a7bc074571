/*
 * Mounts three lists about messages (who wrote the same text, who answered, who has read) on a
 * stage with made-up people. The message manager answers through `success` and `error` callbacks,
 * which the spies call at once, so a mounted panel can be read without waiting for a request.
 * Failures come first and success second, so that the retry button can be tried.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { KWIMCache } from '#im/cache'
import { messageStage } from '#web/message/testing/messageStage'
import Readers from './Readers.vue'
import Repliers from './Repliers.vue'
import RepeatedMessages from './RepeatedMessages.vue'

enableAutoUnmount(afterEach)
let stage: ReturnType<typeof messageStage>
// `void` keeps the stage from being the hook's result: vitest would take a returned function for a
// cleanup.
beforeEach(() => void (stage = messageStage()))

it('lists who wrote the same text, and takes back what may be taken back', async () => {
  // Replaced, so that nothing is really taken back and the call can be looked at.
  const revoke = vi.spyOn(KWIMCache.getMessageManager(), 'revokeMessageByOther').mockReturnValue()
  // The markup in the text must be shown as it was written.
  const own = stage.message('mineInGroup', { content: '收到 <b>' })
  const messages = [own, stage.message('theirsInGroup', { content: '收到 <b>' })]
  vi.spyOn(messages[0]!, 'isCanRevoked').mockReturnValue('myself')
  // False leaves the second row without a button, as checked below.
  vi.spyOn(messages[1]!, 'isCanRevoked').mockReturnValue(false)
  const panel = mount(RepeatedMessages, { props: { messages }, attachTo: document.body })
  const rows = panel.findAll('article')
  expect(rows.map(row => row.get('.head span').text())).toEqual(['张三', '李四'])
  expect(rows.map(row => row.get('.words').text())).toEqual(['收到 <b>', '收到 <b>'])
  expect(rows[1]!.find('.head button').exists()).toBe(false)
  await rows[0]!.get('.head button').trigger('click')
  await flushPromises()
  // The menu is looked up in the whole document by its id, not within the panel.
  document.querySelector<HTMLElement>('#contextMenuId button')!.click()
  expect(revoke).toHaveBeenCalledWith(expect.objectContaining({ id: own.id }))
})

it('says so when those who answered cannot be had, and asks again', async () => {
  const { id } = stage.message('mineInGroup')
  const people = [KWIMCache.getRosterManager().get('1002')!]
  // The first request fails, and each later one brings the same person.
  vi.spyOn(KWIMCache.getMessageManager(), 'getMessageReplyMem')
    .mockImplementationOnce(({ error }) => error?.())
    .mockImplementation(({ success }) => success?.(people))
  const panel = mount(Repliers, { props: { messageId: id } })
  expect(panel.text()).toContain('加载失败')
  await panel.get('.failed button').trigger('click')
  expect(panel.findAll('.person').map(person => person.text())).toEqual([expect.stringContaining('李四')])
})

it('shows who has read a message, and follows those who were urged', async () => {
  const message = stage.message('mineInGroup', { content: '请看' })
  const people = (ids: string[]) => ids.map(id => KWIMCache.getRosterManager().get(id)!)
  const manager = KWIMCache.getMessageManager()
  // One person on either side, so that a wrong tab would show the wrong name.
  vi.spyOn(manager, 'getNormalMessageReadMem')
    .mockImplementationOnce(({ error }) => error?.())
    .mockImplementation(({ success }) =>
      success?.({ unreadList: people(['1002']), readList: people(['1003']) }),
    )
  const panel = mount(Readers, { props: { message, type: 'normalMsg' } })
  await panel.get('.failed button').trigger('click')
  const tabs = () => panel.findAll('[role=tab]')
  // Takes the first digit of each label: one unread and one read.
  expect(tabs().map(tab => /\d/.exec(tab.text())?.[0])).toEqual(['1', '1'])
  expect(panel.get('.person').text()).toContain('李四')
  await tabs()[1]!.trigger('click')
  expect(panel.get('.person').text()).toContain('王五')

  // Answers without any data, so that the lists can come only from the cached message.
  vi.spyOn(manager, 'getUrgentMessageReadState').mockImplementation(({ success }) => success?.(undefined))
  // Changes the message in the cache and lets the views catch up; nothing is passed to the panel
  // itself.
  const urge = async (unreadList: string[], readList: string[]) => {
    manager.updateCache({ id: message.id, urgentInfo: { unreadList, readList } })
    await stage.settle()
  }
  // Before the mount, so that the panel finds both people unread from the start.
  await urge(['1002', '1003'], [])
  const urged = mount(Readers, { props: { message, type: 'urgentMsg' } })
  expect(urged.findAll('.person')).toHaveLength(2)
  await urge(['1002'], ['1003'])
  // The open panel follows the cache: 1003 has read the message and leaves the unread, where 1002
  // remains.
  expect(urged.findAll('.person')).toHaveLength(1)
})
