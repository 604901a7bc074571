import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { LightAppHost } from '#common/hostedPages'
import { fakeShell } from '#common/testing/fakeShell'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectDatabase } from '#im/database'
import { conversation } from '#im/database/testing/messages'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, useRecentUseStore, useUserStore } from '#web/base'
import { toSecretaryMessages } from './messages'
import { operations } from './operations'
import { relays } from './relays'

const roomId = 'ipa_7'
let world: ReturnType<typeof createTestCache>
let local: ReturnType<typeof openDatabase>
const pushed = vi.fn()
const host: LightAppHost = { id: roomId, param: {}, sendDataBySubscribeEvent: pushed, whenSeen: run => run() }
const run = (name: string, data: object = {}) => operations[name]!({ roomId, ...data }, host)

beforeEach(() => {
  setActivePinia(createPinia())
  pushed.mockReset()
  local = openDatabase()
  world = createTestCache({ DBManager: local.DBManager })
  Object.assign(globalThis, fakeShell())
})
afterEach(() => local.close())

const store = (count: number, from = 1) =>
  local.DBManager.message.insertMessage(conversation(roomId, count).slice(from - 1))
const inList = (sessionVersion: number) =>
  world.cache.getDigestManager().updateCache({ id: roomId, type: 'pubaccount', sessionVersion })

describe('a page of an assistant’s conversation', () => {
  const versions = async (request: object) => {
    const page = (await run('loadSecretaryMessages', request)) as { sessionVersion: number }[]
    return page.map(({ sessionVersion }) => sessionVersion)
  }
  const asked = () =>
    world
      .askedFor('getHistoryMessage')
      .map(({ startVersion, endVersion } = { id: '' }) => [startVersion, endVersion])

  it.each([
    ['the newest', {}, 6, 25],
    ['earlier ones', { sessionVersion: 21, size: 5 }, 16, 20],
    ['the first ones', { sessionVersion: 4 }, 1, 3],
    ['later ones', { sessionVersion: 22, direction: 'later' }, 23, 25],
    ['those before a message', { messageId: `${roomId}-10`, dateline: 1, size: 4 }, 6, 9],
  ])('comes from the local table, the oldest first: %s', async (_, request, first, last) => {
    await store(25)
    inList(25)
    world.answers.chat.getDigestVersion = ({ ids, success }) =>
      success?.({ [ids![0]!]: { readVersion: 0, sessionVersion: 25 } })
    const found = await versions(request)
    expect([found[0], found.at(-1), found.length, asked()]).toEqual([first, last, last - first + 1, []])
  })

  it.each([
    ['is gone', ({ error }: { error?: (reason?: unknown) => void }) => error?.()],
    ['is silent', () => {}],
  ])('comes from the local table, too, while the service %s', async (_, answer) => {
    await store(25)
    inList(25)
    world.answers.chat.getDigestVersion = answer
    expect(await versions({ size: 3 })).toEqual([23, 24, 25])
  })

  it('comes whole from the service when a message is missing here, and ends at the first', async () => {
    await store(25, 12)
    world.answers.chat.getHistoryMessage = ({ success }) =>
      success?.({ list: [] }, [
        { packetId: 'b', ts: 2, sessionVersion: 2 },
        { packetId: 'a', ts: 1, sessionVersion: 1 },
      ])
    expect([await versions({ sessionVersion: 21, size: 10 }), asked()]).toEqual([[1, 2], [[10, 20]]])
    await expect(run('loadSecretaryMessages', { sessionVersion: 1 })).rejects.toEqual({ isEnd: true })
  })
})

it('reads where and by whom a message was written from all forms of addresses, and keeps those that it cannot read', async () => {
  const me = '1001'
  const senders = [
    ['1001.zeq.drumlet@im.test/pc-v2.8', me],
    ['g1.zeq.drumlet@conference.im.test/1002.zeq.drumlet', '1002'],
    ['1003.zeq.drumlet', '1003'],
    ['system', 'system'],
    ['', ''],
  ]
  const rows = senders.map(([senderId], index) => ({ id: `${index}`, senderId, ts: index }))
  const messages = await toSecretaryMessages(rows, 'server')
  expect(messages.map(({ rosterId }) => rosterId)).toEqual(senders.map(([, id]) => id))
  expect(messages.map(({ direction }) => direction)).toEqual([1, 0, 0, 0, 0])

  const node = `${roomId}.zeq.drumlet`
  const own = [
    { mucid: `${node}@pubaccount.im.test`, ts: 1 },
    { oppositeId: roomId, ts: 2 },
  ]
  const stored = await toSecretaryMessages(own, 'local')
  const fetched = await toSecretaryMessages(
    [{ sender: `${node}@pubaccount.im.test/1001.zeq.drumlet` }],
    'server',
  )
  expect([...stored, ...fetched].map(message => message.roomId)).toEqual([roomId, roomId, roomId])
})

it('answers when a message is on its way, and tells later what became of it', async () => {
  world.answers.chat.sendTextMessage = ({ success }) => {
    const message = {
      id: 'm1',
      type: 'pubaccount',
      to: roomId,
      dateline: 4,
      data: { content: '报销', contentType: 2 },
    }
    success?.(message as never, { id: 'm1' })
    return undefined as never
  }
  const answer = await run('sendSecretaryMessage', { type: 2, message: '报销' })
  const [sent] = world.askedFor('sendTextMessage')
  expect(sent).toMatchObject({ to: roomId, type: 'pubaccount', content: '报销' })
  const { messageId } = answer as { messageId: string }
  world.cache.getMessageManager().sendingList.get(messageId)?.sendCallback?.({
    id: messageId,
    state: 1,
    sessionVersion: 9,
    dateline: 5,
  })
  expect(pushed.mock.calls.map(([{ data }]) => data)).toEqual([
    { messageId, sendStatus: 0 },
    { messageId, sendStatus: 2, sessionVersion: 9, dateline: 5 },
  ])
})

it('lists an agent among what was used last once it was asked something', async () => {
  connectStore()
  connectDatabase(local.host)
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', tenant_id: 't1' } })
  void run('sendSecretaryMessage', { type: 2, message: '报销' })
  await vi.waitFor(() => expect(useRecentUseStore().recentUseList).toMatchObject([{ id: roomId }]))
})

it('passes on what comes into its own conversation alone', async () => {
  const message = (room: string) => ({
    id: 'm',
    type: 'pubaccount',
    from: { room, roster: room },
    dateline: 1,
    sessionVersion: 3,
    data: { contentType: 2 },
    originContent: '好的',
  })
  await relays.onSecretaryMessage!(host, message('ipa_8'))
  expect(pushed).not.toHaveBeenCalled()
  await relays.onSecretaryMessage!(host, message(roomId))
  expect(pushed).toHaveBeenCalledWith({
    type: 'onSecretaryMessageReceived',
    data: expect.objectContaining({ messageId: 'm', message: '好的', direction: 0 }),
  })
})

it('sums up the unread chats of the list, six at most', async () => {
  for (let n = 1; n <= 8; n++) {
    const id = `g${n}`
    world.cache.getDigestManager().updateCache({ id, type: 'groupchat', sessionVersion: 9, readedVersion: 7 })
  }
  inList(5)
  world.answers.chat.getRemoteMsgByBatch = ({ list, success }) =>
    success?.(Object.fromEntries(list.map(({ chatId }) => [chatId.split('.')[0]!, []])))
  const { groupMessages, chatList } = (await run('getUnreadMsgList', { chatList: [] })) as {
    groupMessages: object
    chatList: object[]
  }
  expect([Object.keys(groupMessages).length, chatList.length]).toEqual([6, 6])
})

it('names an agent whom nobody has talked to yet', () => {
  world.cache.getPubAccountManager().updateCache({ id: roomId, name: '报销助手' })
  expect(run('getSecretaryIMSetting')).toMatchObject({ name: '报销助手', mute: false })
  expect(() => run('getSecretaryIMSetting', { roomId: 'ipa_9' })).toThrow('')
})
