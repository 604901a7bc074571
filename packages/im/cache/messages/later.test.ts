import { beforeEach, expect, test, vi } from 'vitest'
import { KWIMCache } from '..'
import { createTestCache } from '../testing/testCache'
import { storeRevocation } from './revoking'

let world: ReturnType<typeof createTestCache>
let messages: ReturnType<typeof KWIMCache.getMessageManager>
beforeEach(() => {
  world = createTestCache()
  messages = KWIMCache.getMessageManager()
})

const token = 'access-token'

test('the items of the service are known by their messages, until it has them no longer', () => {
  const answer = (allIdList: object[]) => {
    world.answers.chat.getLaterMessageIds = ({ success }) => success?.({ code: 200, data: { allIdList } })
    messages.getLaterMessageIds()
  }
  KWIMCache.getAccessToken = () => token
  answer([{ id: 6, messageId: 'c' }])
  answer([
    { id: 7, messageId: 'a' },
    { id: 8, messageId: 'b' },
  ])
  expect(world.askedFor('getLaterMessageIds')[0]?.token).toBe(token)
  expect(['a', 'b', 'c'].map(messages.getLaterEvent)).toEqual(['7', '8', ''])
  messages.removeLaterEvents(7)
  expect(['a', 'b'].map(messages.getLaterEvent)).toEqual(['', '8'])
  world.answers.chat.getLaterMessageIds = ({ success }) => success?.({ code: 500 })
  messages.getLaterMessageIds()
  expect(messages.getLaterEvent('b')).toBe('8')
  answer([])
  expect([messages.laterEvents.size, messages.laterMessages.size]).toEqual([0, 0])
})

test('what was put off or handled while the service was asked for its items is asked for again', () => {
  const asked = () => world.askedFor('getLaterMessageIds')
  const answer = (...allIdList: object[]) => asked().at(-1)!.success!({ code: 200, data: { allIdList } })
  messages.updateLaterEvents({ id: 7, messageId: 'a' })
  messages.getLaterMessageIds()
  messages.removeLaterEvents(7)
  messages.updateLaterEvents({ id: 8, messageId: 'b' })
  answer({ id: 7, messageId: 'a' })
  world.clock.advance(500)
  expect([['a', 'b'].map(messages.getLaterEvent), asked().length]).toEqual([['', '8'], 2])
  answer({ id: 8, messageId: 'b' })
  expect([['a', 'b'].map(messages.getLaterEvent), asked().length]).toEqual([['', '8'], 2])
})

test.each([
  ['a colleague', { type: 'chat', from: '1002', to: '1001' }, '1002', '1002', 1],
  ['the own phone', { type: 'chat', from: '1001', to: '1001', resource: 'ios-1' }, '1001', 'mobile', 1],
  [
    'a member of a group',
    { type: 'groupchat', from: { room: 'g1', roster: '1002' }, to: '1001' },
    'g1',
    'g1',
    2,
  ],
])('a message of %s is listed as it was put off', (_, given, resourceId, from, resourceType) => {
  const data = { content: '你好', contentType: 2, extend: '{"a":1}' }
  const message = messages.updateCache({ id: 'm1', dateline: 5, sessionVersion: 3, data, ...given })!
  messages.addLaterMessage({ token, message })
  const item = world.askedFor('addLaterMessage')[0]!.data
  expect(item).toMatchObject({ messageId: 'm1', resourceType, resourceId, ts: 5 })

  const success = vi.fn()
  world.answers.chat.getLaterMessageList = request =>
    request.success?.({ data: { groupPostMessageList: [{ id: 7, timeDelta: 1, ...item }], total: 9 } })
  messages.getLaterMessageList({ token, pageNum: 1, pageSize: 200, success })
  const { list, total } = success.mock.lastCall![0]
  expect([list.length, total]).toEqual([1, 9])
  expect(list[0]).toMatchObject({ id: 'm1', laterEventId: 7, timeDelta: 1, dateline: 5, sessionVersion: 3 })
  expect(list[0].data).toMatchObject({ content: '你好', extend: { a: 1 } })
  expect(list[0].opposite.id).toBe(resourceId)
  expect(message.from?.id).toBe(from)
})

test('finishing all of them empties the list here, too', () => {
  messages.updateLaterEvents({ id: 7, messageId: 'a' })
  const success = vi.fn()
  world.answers.chat.handleAllLaterMessage = request => request.success?.({ code: 200 })
  messages.handleAllLaterMessage({ token, success })
  expect([messages.getLaterEvent('a'), success.mock.calls]).toEqual(['', [[{ code: 200 }]]])
})

test('a message that is taken back is none to handle any more', () => {
  messages.updateLaterEvents({ id: 7, messageId: 'a' })
  storeRevocation('b', '1002.zeq.drumlet')
  expect(world.askedFor('finishLaterMessage')).toEqual([])
  storeRevocation('a', '1002.zeq.drumlet')
  expect(world.askedFor('finishLaterMessage')).toMatchObject([{ id: '7' }])
})
