/*
 * Mounts three card panels and checks what the user gets to see and what is sent to the service. A
 * fresh stage is made before each test and the mounted wrappers are taken down after it. The
 * entities shown in the details come from that stage, while the feedback test puts a spy in place
 * of the service call and decides its replies itself.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ServiceError, serviceApi } from '#http'
import { messageStage } from '#web/message/testing/messageStage'
import AnswerFeedback from './AnswerFeedback.vue'
import CardDetails from './CardDetails.vue'
import CardPage from './CardPage.vue'

enableAutoUnmount(afterEach)
let stage: ReturnType<typeof messageStage>
beforeEach(() => void (stage = messageStage()))

it('shows a card in full with who sent it, and says when there is none', async () => {
  const contentZone = [{ type: 'textView', data: { text: '很长的说明', fold: true } }]
  for (const extend_type of ['robotMessage', 'universalMessage']) {
    // Both kinds of message carry the same content zone and must pass the same checks. The text is
    // marked to fold, yet the details show it without a limit.
    const entity = stage.message('theirsInGroup', { extend: { extend_type, customData: { contentZone } } })
    const panel = mount(CardDetails, { props: { entity } })
    await flushPromises()
    expect(panel.text()).toContain('李四')
    expect(panel.get('.words').text()).toBe('很长的说明')
    expect(panel.find('.words.limited').exists()).toBe(false)
  }
  const plain = mount(CardDetails, { props: { entity: stage.message('theirsInGroup') } })
  expect(plain.text()).toContain('暂无相关内容')
})

it('shows the page of a card without what could run', () => {
  // The markup could run code in two ways, by an attribute and by a script element. Both name the
  // same function, so one search for that name covers them.
  const htmlContent = '<p onclick="steal()">明细</p><script>steal()</' + 'script>'
  const page = mount(CardPage, { props: { htmlContent } })
  expect(page.get('.body').html()).toContain('明细')
  expect(page.html()).not.toContain('steal')
})

it('sends one reason or the user’s own words, once, and thanks for it', async () => {
  const send = vi.spyOn(serviceApi.pile, 'feedbackAns')
  // The first reply is an error that is returned, not thrown; later calls get an empty object.
  send.mockResolvedValueOnce(new ServiceError({ code: 'x', message: '繁忙' })).mockResolvedValue({})
  const form = mount(AnswerFeedback, { props: { htmlParams: { packetId: 'm1', comment: '' } } })
  const press = (label: string) =>
    form
      .findAll('button')
      .find(button => button.text() === label)!
      .trigger('click')

  await press('提交')
  expect(send).not.toHaveBeenCalled()
  await press('答非所问')
  // This press is not awaited, so the next one comes before any reply, and the two together may
  // make one call only.
  void press('提交')
  await press('提交')
  await flushPromises()
  expect(send).toHaveBeenCalledOnce()
  expect(send.mock.lastCall![0]).toMatchObject({ packetId: 'm1', feedbackType1: 2, feedbackType2: 23 })
  expect(document.body.textContent).toContain('感谢您的反馈')
  expect(form.emitted('close')).toHaveLength(1)

  await form.get('textarea').trigger('focus')
  await form.get('textarea').setValue('太短')
  await press('提交')
  const said = send.mock.lastCall![0]
  // Own words go out as type 4 without a second type, where the ready reason above went as 2 and
  // 23.
  expect([said.feedbackType1, said.feedbackType2, said.comment]).toEqual([4, undefined, '太短'])
})
