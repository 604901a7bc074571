import { expect, test, vi } from 'vitest'
import { KWIMCache } from '../..'
import { createTestCache } from '../../testing/testCache'

const address = (id: string) => `${id}.zeq.drumlet@conference.im.test`
const received = (id: string, content: string) => ({
  id,
  type: 'groupchat' as const,
  from: { room: 'g1', roster: '1002' },
  to: '1001',
  dateline: 1000,
  sessionVersion: 1,
  data: { content, contentType: 2, dateline: 1000 },
  deleteMsg: false,
  read: 1 as const,
})

test('changed messages are asked for by the hundred, each conversation once', () => {
  const { askedFor, answers } = createTestCache()
  answers.chat.getUpdateMessages = ({ list, success, error }) =>
    list.length > 1 ? error?.('offline') : success?.({})
  const callback = vi.fn()
  const idsOf = (name: string, count: number) => Array.from({ length: count }, (_, n) => `${name}${n}`)
  const requests = [
    { chatId: 'a', packetIds: idsOf('a', 150), msgType: 1 },
    { chatId: 'b', packetIds: idsOf('b', 100) },
    { chatId: 'a', packetIds: ['a0'], msgType: 1 },
  ]
  KWIMCache.getMessageManager().getUpdateMessages(requests, callback)
  KWIMCache.getMessageManager().getUpdateMessages([])
  const slices = askedFor('getUpdateMessages').map(({ list }) =>
    list.map(({ chatId, packetIds, msgType }) => [chatId, packetIds.length, msgType]),
  )
  expect(slices).toEqual([
    [['a', 100, 1]],
    [
      ['a', 50, 1],
      ['b', 50, undefined],
    ],
    [['b', 50, undefined]],
  ])
  expect(callback).toHaveBeenCalledTimes(2)
})

test('changes reach the cached messages, and the marks of urgent ones their conversation', () => {
  const { answers } = createTestCache()
  const messages = KWIMCache.getMessageManager()
  const message = messages.updateCache(received('m1', '旧'))
  const hidden = messages.updateCache({ ...received('m2', '旧'), isJustCache: true })
  const entry = KWIMCache.getDigestManager().getConversation('g1')!
  entry.resetUrgentVersion(1)
  const changes = ['m1', 'm2', 'm3'].map(id => received(id, '新'))
  answers.chat.getUpdateMessages = ({ success }) =>
    success?.({ [address('g1')]: changes }, { [address('g1')]: 0 })
  const callback = vi.fn()
  messages.getUpdateMessages([{ chatId: address('g1'), packetIds: ['m1'], unread: 0 }], callback, 1)
  expect([message?.data.content, hidden?.data.content, entry.urgentVersion]).toEqual(['新', '新', 0])
  expect(callback.mock.calls).toEqual([[{ [address('g1')]: [message, hidden, changes[2]] }]])
  expect(messages.getMessageList('g1')).toEqual([message])
})
