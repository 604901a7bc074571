import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { StrongDialogCard } from '#common/strongDialog'
import { KWIMCache } from '#im/cache'
import { createTestCache } from '#im/cache/testing/testCache'
import { urgentMsgHandle } from './urgentCards'

beforeEach(() => {
  vi.useFakeTimers()
  createTestCache()
})
afterEach(() => void vi.useRealTimers())

const urge = (id: string, from: string, content: string, callback: (cards: StrongDialogCard[]) => void) => {
  KWIMCache.getMessageManager().updateCache({
    id,
    type: 'chat',
    from,
    to: KWIMCache.chat.getUserID(),
    dateline: 1,
    data: { content, contentType: 2 },
  })
  return urgentMsgHandle({ type: 'bedingMsg', message: { id, urgentInfo: { urgentTs: 5 } }, callback })
}

test('an urgent message reminds as soon as its sender has a name, and once', async () => {
  const show = vi.fn()
  KWIMCache.getRosterManager().updateCache({ id: '2001', name: '李四' })
  await urge('m1', '2001', '合同 & 寄出', show)
  expect(show.mock.calls).toMatchObject([
    [[{ dialogId: 'urgent_message_m1', businessId: 'm1', timeMillis: 5, contentZone: { title: {} } }]],
  ])

  show.mockClear()
  await urge('m2', '2999', '你好', show)
  await vi.advanceTimersByTimeAsync(1500)
  expect(show).not.toHaveBeenCalled()
  KWIMCache.getRosterManager().updateCache({ id: '2999', name: '新人' })
  await vi.advanceTimersByTimeAsync(60_000)
  const titles = show.mock.calls.map(([[card]]) => card.contentZone.title.text.defaultText)
  expect(titles).toEqual(['新人: 你好'])

  show.mockClear()
  await urge('m3', '2998', '在吗', show)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(show).toHaveBeenCalledOnce()
})

test('no reminder follows for what was read before its sender had a name', async () => {
  const show = vi.fn()
  await urge('m1', '2001', '合同今天要签', show)
  const close = vi.fn()
  await urgentMsgHandle({ type: 'beDingRead', packetIds: ['m1'], callback: close })
  expect(close).toHaveBeenCalledWith([{ businessType: 'urgentMsg', businessId: 'm1' }])
  KWIMCache.getRosterManager().updateCache({ id: '2001', name: '李四' })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(show).not.toHaveBeenCalled()
})
