/*
 * Walks one feedback card through a failed and then a successful submission, with fetch replaced
 * by a spy. The form must survive the failure with its input intact, and the vote must still be
 * there for a newly mounted card.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { enterEnvironment } from '../environment'
import { useMsgList } from '../store/messages'
import { cardSurroundings } from '../testing/fakeVpa'
import FeedBack from './FeedBack.vue'

enableAutoUnmount(afterEach)

it('keeps what one thinks of an answer until the service has taken it', async () => {
  enterEnvironment({ language: 'zh_CN' })
  const { global } = cardSurroundings()
  useMsgList().addMsg({ id: 'a', data: { modelID: 'FeedBack' } })
  const fetching = vi.spyOn(globalThis, 'fetch').mockRejectedValueOnce(new Error('offline'))
  const open = () => mount(FeedBack, { props: { id: 'a', data: { contextId: 'c7' } }, global })
  const card = open()
  const bad = () => card.get('[aria-label=没用]')
  const confirm = async () => {
    await card.get('.theme-btn').trigger('click')
    await flushPromises()
    return card.find('textarea').exists()
  }
  await bad().trigger('click')
  // The third reason, index 2, is expected in the request as feedbackType1 4.
  await card.findAll('.reason')[2]!.trigger('click')
  await card.get('textarea').trigger('focus')
  // The spaces around the comment must be gone from the request body.
  await card.get('textarea').setValue(' 数字不对 ')
  expect(await confirm()).toBe(true)
  expect(document.body.textContent).toContain('发送失败')

  fetching.mockResolvedValueOnce(Response.json({ code: '200' }))
  expect(await confirm()).toBe(false)
  const body = { contextId: 'c7', feedbackType1: 4, comment: '数字不对' }
  expect(JSON.parse(String(fetching.mock.lastCall![1]?.body))).toEqual(body)
  // Once the vote is taken, another click must not bring the form back, and a second card with the
  // same id shows the dislike.
  await bad().trigger('click')
  expect([card.find('textarea').exists(), open().find('.icon-disliked').exists()]).toEqual([false, true])
})
