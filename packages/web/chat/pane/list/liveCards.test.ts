import { effectScope, nextTick, shallowRef } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import type { GivenMessageData, IMMessage } from '#im/cache/messages/message'
import { createTestCache } from '#im/cache/testing/testCache'
import { recordChanged } from '#web/base'
import { useLiveCards } from './liveCards'

afterEach(() => void vi.useRealTimers())

it('brings cards up to date when they appear, and live ones whenever they change', async () => {
  const { cache, askedFor } = createTestCache()
  const card = (id: string, data: GivenMessageData) =>
    cache.getMessageManager().updateCache({ id, type: 'chat', from: '1002', to: '1001', data })!
  const extend = { extend_type: 'liveCardMessages', customData: '{"id":"c1"}' }
  const live = card('live', { contentType: 2, content: '', extend })
  const copy = card('copy', { contentType: 2, content: '', extend })
  const universal = card('card', { contentType: 18, content: '' })
  const list = shallowRef<IMMessage[]>([live])
  const scope = effectScope()
  scope.run(() => useLiveCards({ id: '1002', type: 'chat' }, list))
  const asked = () => [
    askedFor('getMessageLiveCardInfo').map(({ ids }) => ids),
    askedFor('getUpdateMessages').map(request => request.list),
  ]
  expect(asked()).toEqual([[['c1']], []])

  list.value = [live, universal]
  await nextTick()
  const address = cache.chat.getJIDUtil().buildConversationJID('1002')
  expect(asked()).toEqual([[['c1']], [[{ chatId: address, packetIds: ['card'] }]]])

  $eventbus.$emit('onReceiveLiveCardMessageChange', 'c1')
  $eventbus.$emit('onReceiveLiveCardMessageChange', 'unknown')
  $eventbus.$emit('onReceiveLiveCardMessage', live)
  expect(asked()[0]).toEqual([['c1'], ['c1'], ['c1']])

  // sent on into the same conversation, the card stands there twice
  list.value = [live, copy]
  await nextTick()
  $eventbus.$emit('onReceiveLiveCardMessageChange', 'c1')
  scope.stop()
  $eventbus.$emit('onReceiveLiveCardMessageChange', 'c1')
  expect(asked()[0]).toHaveLength(6)
})

it('asks again for a live card that could not be had, until the service keeps saying that there is none', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const page = { changed: recordChanged, changedList: recordChanged }
  const { cache, answers, askedFor, pass } = createTestCache({ surroundings: { page } })
  let isAway = true
  answers.chat.getMessageLiveCardInfo = ({ success, error }) =>
    isAway ? error?.({ message: '忙' }) : success?.([{ id: 'c1', title: '审批' }])
  const [live, gone] = ['c1', 'c2'].map(id => {
    const extend = { extend_type: 'liveCardMessages', customData: JSON.stringify({ id }) }
    const data = { contentType: 2, content: '', extend }
    return cache.getMessageManager().updateCache({ id, type: 'chat', from: '1002', to: '1001', data })!
  })
  const scope = effectScope()
  scope.run(() => useLiveCards({ id: '1002', type: 'chat' }, shallowRef([live!, gone!])))
  async function wait(minutes: number) {
    for (let minute = 0; minute < minutes; minute++) {
      vi.advanceTimersByTime(60_000)
      await pass(100)
    }
    return [live!.liveCardLoadState, gone!.liveCardLoadState, askedFor('getMessageLiveCardInfo').length]
  }
  const [, , asked] = await wait(20)
  expect(asked).toBeGreaterThan(10)
  isAway = false
  const later = await wait(20)
  expect(later.slice(0, 2)).toEqual(['loaded', 'error'])
  expect(await wait(20)).toEqual(later)
  scope.stop()
})
