/*
 * Runs the message manager of member 1001 against a service started for these tests, with 2003
 * signed in as the one at the other end. What 1001 sends is looked for in `heard`, which fills as
 * messages reach 2003, and how the sending went is read from the cache of 1001. Both take time, so
 * the checks ask again until the result is there. The tests share the service, both members, the
 * cache and `heard`, so every message id given here has to be its own.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { ParsedMessage } from '#im/client'
import { type StoringMember, createStoringMember } from '#im/client/testing/storingMember'
import { type Service, startService } from '#service'
import { createCacheMember } from '../testing/cacheMember'
import type { HistoryAnswer } from './records'

let service: Service
let me: ReturnType<typeof createCacheMember>
let other: StoringMember
let messages: ReturnType<typeof me.cache.getMessageManager>
const heard: ParsedMessage[] = []

beforeAll(async () => {
  service = await startService({ conversations: false })
  other = createStoringMember(service, 2003, { onMessage: message => void heard.push(message) })
  me = createCacheMember(service, 1001)
  messages = me.cache.getMessageManager()
  await Promise.all([me.signIn(), other.signIn()])
})
afterAll(async () => {
  me.leave()
  other.leave()
  await service.stop()
})

/** What the other member has received as the last one, once there is something. */
const received = (id: string) =>
  vi.waitFor(() => {
    // `heard` is not emptied between tests and the first match wins, so an id used twice would
    // bring back the older message.
    const message = heard.find(one => one.id === id)
    expect(message).toBeDefined()
    return message!
  })

const stateOf = (id: string, state: string) =>
  vi.waitFor(() => expect(messages.get(id)?.sendState).toBe(state))

test('a text is accepted, forwarded, and becomes part of a chat record', async () => {
  messages.sendTextMessage({ to: '2003', msgId: 'text', content: '你好' })
  expect(await received('text')).toMatchObject({ from: '1001', data: { content: '你好' } })
  await stateOf('text', 'unreaded')

  messages.forwardMessage({ id: 'text', newId: 'forward', to: '2003', type: 'chat' })
  expect(await received('forward')).toMatchObject({ data: { content: '你好' } })
  messages.sendMergeFowardMessage({ to: '2003', type: 'chat', ids: ['text', 'forward'] })
  // The record is sent without an id, so it is found by its content type, and its own id then
  // serves to follow its state.
  const record = await vi.waitFor(() => {
    const found = heard.find(({ data }) => data.contentType === 15)
    expect(found).toBeDefined()
    return found!
  })
  // An array has to match in length too: exactly the two messages, in the order of `ids`.
  expect(record.messages).toMatchObject([
    { from: '1001', data: { content: '你好' } },
    { from: '1001', data: { content: '你好' } },
  ])
  await stateOf(record.id, 'unreaded')
})

test('a message that was not accepted goes the other way', async () => {
  const data = { content: '还在吗？', contentType: 2 }
  // Goes straight into the cache as failed, so 2003 can only get it through `operateMessage`. It
  // has no `sessionVersion` yet, which is why a number above 0 at the end shows that the service
  // took it.
  messages.updateCache({ id: 'lost', type: 'chat', from: '1001', to: '2003', sendState: 'sendError', data })
  messages.operateMessage('lost')
  expect(await received('lost')).toMatchObject({ from: '1001', data: { content: '还在吗？' } })
  await stateOf('lost', 'unreaded')
  expect(messages.get('lost')?.sessionVersion).toBeGreaterThan(0)
})

test('a question to an assistant is followed until the service has it', async () => {
  const onSendStateChange = vi.fn()
  messages.sendSecretaryMessage({ to: 'ipa_8001', type: 'pubaccount', content: '报销', onSendStateChange })
  await vi.waitFor(() => expect(onSendStateChange).toHaveBeenCalledTimes(2))
  expect(onSendStateChange.mock.calls).toMatchObject([
    [{ sendState: 'sendStart' }],
    [{ sendState: 'success', sessionVersion: expect.any(Number), dateline: expect.any(Number) }],
  ])
})

test('old messages come from the service once, and then from the local table', async () => {
  const group = service.control.createGroup({ name: '周会', owner: 1001, members: [2003] })
  for (let n = 1; n <= 30; n++) {
    other.chat.sendTextMessage({ id: `g${n}`, to: group.id, type: 'groupchat', msg: `第${n}条` })
  }
  // Emptying the list before the last of the thirty is here would let late ones slip back in.
  await vi.waitFor(() => expect(messages.get('g30')).toBeDefined(), 10_000)
  // Both the cache and the table have to be empty, or the first page need not come from the
  // service.
  messages.removeMessageList(group.id)
  await me.DBManager.message.deleteMsgWithId({ id: group.id })

  const range = { startVersion: 5, endVersion: 25, size: 20 }
  const page = () =>
    new Promise<HistoryAnswer>(
      (success, error) =>
        void messages.getHistoryMessage({ id: group.id, type: 'groupchat', ...range, success, error }),
    )
  const versions = () => messages.getMessageList(group.id).map(({ sessionVersion }) => sessionVersion)
  // The start is left out and the end belongs to the page: 5 to 25 gives the versions 6 to 25,
  // twenty in all.
  const wanted = Array.from({ length: 20 }, (_, n) => n + 6)
  expect([(await page()).remoteList?.length, versions()]).toEqual([20, wanted])
  // The rows may reach the table after the answer; the second reading relies on all twenty being
  // there.
  await vi.waitFor(() => expect(me.messagesWith(group.id)).toHaveLength(20))
  messages.removeMessageList(group.id)
  // The elements are evaluated from left to right: an empty list, then an answer without
  // `remoteList`, then the list filled again from the table.
  expect([versions(), await page(), versions()]).toEqual([[], {}, wanted])
})

test('a group tells who has read a mention, and changes of its messages', async () => {
  const group = service.control.createGroup({ name: '值班', owner: 1001, members: [2003] })
  const mention = { to: group.id, msgId: 'mention', content: '@小李', atuser: ['2003'] }
  messages.sendTextMessage({ ...mention, type: 'groupchat' })
  const { data } = await received('mention')
  other.chat.sendReadedReceiptsPacket(data.receipt!)
  // The receipt needs time to get through, so the question itself is put again until 2003 is among
  // the readers.
  await vi.waitFor(async () => {
    const readers = await new Promise(success =>
      messages.getMessageReadMem({ id: 'mention', success: (_, status) => success(status?.readList) }),
    )
    expect(readers).toMatchObject([{ id: '2003' }])
  })
  const chatId = me.chat.getJIDUtil().buildConversationJID(group.id, 'groupchat')
  const updated = await new Promise(success =>
    messages.getUpdateMessages([{ chatId, packetIds: ['mention'] }], success),
  )
  expect(updated).toEqual({ [chatId]: [messages.get('mention')] })
})
