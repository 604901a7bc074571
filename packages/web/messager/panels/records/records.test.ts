/*
 * Mounts two panels on a prepared message stage and replaces the message manager's calls with
 * spies, so no service is needed. The first test covers the list of equal messages and revoking
 * one of them, the second the list of repliers after a failure.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { KWIMCache } from '#im/cache'
import { messageStage } from '../../message/testing/messageStage'
import Repliers from './Repliers.vue'
import RepeatedMessages from './RepeatedMessages.vue'

// Also takes panels attached to `document.body` out again, so the next test does not find their
// elements.
enableAutoUnmount(afterEach)
let stage: ReturnType<typeof messageStage>
beforeEach(() => void (stage = messageStage()))

it('lists who wrote the same text, and takes back what may be taken back', async () => {
  const revoke = vi.spyOn(KWIMCache.getMessageManager(), 'revokeMessageByOther').mockReturnValue()
  // The tag belongs to the text: read as markup, it would be missing from the words expected
  // below.
  const own = stage.message('mineInGroup', { content: '收到 <b>' })
  const messages = [own, stage.message('theirsInGroup', { content: '收到 <b>' })]
  vi.spyOn(messages[0]!, 'isCanRevoked').mockReturnValue('myself')
  vi.spyOn(messages[1]!, 'isCanRevoked').mockReturnValue(false)
  const panel = mount(RepeatedMessages, { props: { messages }, attachTo: document.body })
  const rows = panel.findAll('article')
  expect(rows.map(row => row.get('.head span').text())).toEqual(['张三', '李四'])
  expect(rows.map(row => row.get('.words').text())).toEqual(['收到 <b>', '收到 <b>'])
  expect(rows[1]!.find('.head button').exists()).toBe(false)
  await rows[0]!.get('.head button').trigger('click')
  await flushPromises()
  // The menu is looked up in the document, not through the panel's wrapper, which is why the panel
  // is flushed first.
  document.querySelector<HTMLElement>('#contextMenuId button')!.click()
  expect(revoke).toHaveBeenCalledWith(expect.objectContaining({ id: own.id }))
})

it('says so when those who answered cannot be had, and asks again', async () => {
  const { id } = stage.message('mineInGroup')
  const people = [KWIMCache.getRosterManager().get('1002')!]
  // The first call fails and each later one succeeds, both synchronously, so no flush is needed
  // before the expectations.
  vi.spyOn(KWIMCache.getMessageManager(), 'getMessageReplyMem')
    .mockImplementationOnce(({ error }) => error?.())
    .mockImplementation(({ success }) => success?.(people))
  const panel = mount(Repliers, { props: { messageId: id } })
  expect(panel.text()).toContain('加载失败')
  await panel.get('.failed button').trigger('click')
  expect(panel.findAll('.person').map(person => person.text())).toEqual([expect.stringContaining('李四')])
})
