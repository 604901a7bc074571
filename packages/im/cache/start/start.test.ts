import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { OPCODE } from '#im/client/opcode'
import { createDBManager } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { KWIMCache } from '..'
import { eventHandlers } from '../intake/events'
import type { CacheOptions } from '../pageCallbacks'
import { createTestCache } from '../testing/testCache'
import { storeGroupChanges } from './groupChanges'

/** A member who is about to sign in. `loads` counts how often everything was loaded. */
function createStart(given: Parameters<typeof createTestCache>[0], page: CacheOptions = {}) {
  const test = createTestCache(given)
  const { cache, chat, clock, server } = test
  chat.logout()
  cache.init({ onLine: (_, proceed) => proceed(), ...page })
  return {
    ...test,
    loads: () => test.askedFor('getBatchInfosWhileOnline').length,
    signIn: () =>
      cache.login({ username: '1001', token: 'im-token', expiration: clock.now() + 86_400_000, appType: 8 }),
    accept: () => server.link.accept(),
  }
}

test('loads everything once for a login, and again for a later connection', async () => {
  const heard: string[] = []
  const start = createStart(
    { database: { message: { deleteMessages: async () => void heard.push('trim') } } },
    { onOpenDB: () => heard.push('onOpenDB'), onOpened: () => heard.push('onOpened') },
  )
  start.signIn()
  await start.pass(3000)
  start.accept()
  expect([heard, start.loads()]).toEqual([['onOpenDB', 'trim', 'onOpened'], 1])

  await start.pass(1000)
  start.server.link.cut()
  start.chat.connect()
  start.accept()
  expect([heard.length, start.loads()]).toEqual([4, 2])
})

test('tells of what was read until a connection has lasted long enough to have carried it', async () => {
  const start = createStart({}, { initSDK: { app: 'zeq', etp: 'drumlet' } })
  start.signIn()
  await start.pass()
  start.accept()
  const messages = KWIMCache.getMessageManager()
  const receipt = { to: '1002@im.test', id: 'm1', type: 'chat', sessionVersion: 1 } as const
  const data = { content: '你好', contentType: 2, receipt }
  messages.updateCache({ id: 'm1', type: 'chat', from: '1002', to: '1001', sessionVersion: 1, data })
  start.server.link.cut()
  messages.renderMessageList('1002')
  messages.renderMessageList('1002')
  const told = () => start.askedFor('sendReadedReceiptsPacket')
  expect(told()).toEqual([])
  const toldAfterLinkOf = async (time: number) => {
    start.chat.connect()
    start.accept()
    for (let passed = 0; passed < time; passed += 5000) {
      await start.pass(5000)
      start.server.link.deliver(OPCODE.PING.SEND)
    }
    start.server.link.cut()
    return told().length
  }
  expect([await toldAfterLinkOf(30_000), await toldAfterLinkOf(30_000)]).toEqual([1, 2])
  expect([await toldAfterLinkOf(40_000), await toldAfterLinkOf(0)]).toEqual([3, 3])
  expect(told()[0]).toEqual(receipt)
})

test('asks somebody for friendship on every new link until the service has heard it', async () => {
  const start = createStart({})
  start.signIn()
  await start.pass()
  start.accept()
  const asked = () => start.askedFor('addRosterItem').length
  KWIMCache.getRosterManager().addRoster({ id: '1002', rosterRemark: '你好' })
  const cutAndReturn = () => {
    start.server.link.cut()
    start.chat.connect()
    start.accept()
    return asked()
  }
  expect([asked(), cutAndReturn()]).toEqual([1, 2])
  eventHandlers.onRosterUpdated({ id: '1002', name: '李四', ask: 1 })
  expect(cutAndReturn()).toBe(2)
})

test('tells of what was read offline also when the client was ended before it could', async () => {
  const first = createStart({}, { initSDK: { app: 'zeq', etp: 'drumlet' } })
  first.signIn()
  await first.pass()
  first.accept()
  const receipt = { to: '1002@im.test', id: 'm1', type: 'chat', sessionVersion: 1 } as const
  const data = { content: '你好', contentType: 2, receipt }
  const messages = KWIMCache.getMessageManager()
  messages.updateCache({ id: 'm1', type: 'chat', from: '1002', to: '1001', sessionVersion: 1, data })
  first.server.link.cut()
  messages.renderMessageList('1002')
  await first.pass()

  const { DBManager, close } = openDatabase()
  const next = createStart({ DBManager, surroundings: { kept: first.cache.kept } })
  next.signIn()
  await next.pass()
  next.accept()
  await vi.waitFor(async () => {
    await next.pass(100)
    expect(next.askedFor('sendReadedReceiptsPacket')).toEqual([receipt])
  })
  close()
})

test('asks for what came between the first list and the first connection', async () => {
  const { DBManager, close } = openDatabase()
  const start = createStart({ DBManager })
  const asked = () => start.askedFor('getRecentDigest')
  start.signIn()
  await start.pass()
  asked()[0]!.success!({ list: [], ts: 77 })
  expect(asked()).toHaveLength(1)
  start.accept()
  expect(asked().map(({ startDate }) => startDate)).toEqual([0, 77])
  close()
})

function storedConversation(id: string, type: string) {
  const data = { content: '你好', contentType: 2, dateline: 1000 }
  const from = type === 'groupchat' ? { room: id, roster: '1002' } : id
  const lastMsg = JSON.stringify({
    id: `m-${id}`,
    type,
    from,
    to: '1001',
    dateline: 1000,
    sessionVersion: 1,
    data,
  })
  return { id, type, state: 'exists', lastContactTime: 1000, lastMsg }
}

test('shows the conversations of the last time with their names, without the service and without a pause', async () => {
  const { host, close } = openDatabase({ clock: new FakeClock() })
  // as from the shell, each answer comes in a turn of its own
  const invoke: typeof host.invoke = (channel, ...args) => host.invoke(channel, ...args).finally(nextTurn)
  const DBManager = createDBManager({ ...host, invoke })
  const start = createStart({ DBManager })
  expect(await start.cache.showStored('1001')).toBe(false)
  const types = { 1002: 'chat', 1003: 'chat', g1: 'groupchat', p1: 'pubaccount', p2: 'pubaccount' }
  const named = (...ids: string[]) => ids.map(id => ({ id, name: `名${id}` }))
  await DBManager.digest.insertDigest(Object.entries(types).map(([id, type]) => storedConversation(id, type)))
  await DBManager.manager.insert({ tableName: 'roster', data: named('1002', '1003') })
  await DBManager.manager.insert({ tableName: 'pubaccount', data: named('p1', 'p2') })
  await DBManager.digest.insertGropinfo(named('g1'))

  expect(await start.cache.showStored('1001')).toBe(true)
  for (const id of Object.keys(types)) {
    expect(start.cache.getDigestManager().get(id)).toMatchObject({ from: { name: `名${id}` } })
  }
  expect(start.cache.getDigestManager().get('1002')).toMatchObject({ digest: '你好' })
  expect(start.askedFor('getRecentDigest')).toEqual([])
  close()
})

test('loads even when the messages cannot be trimmed, but nothing for a user who has left', async () => {
  const deleteMessages = vi.fn(() => Promise.reject(new Error('disk full')))
  const start = createStart({ database: { message: { deleteMessages } } })
  start.signIn()
  start.cache.logout()
  await start.pass()
  expect([deleteMessages.mock.calls.length, start.loads()]).toEqual([1, 0])
  start.signIn()
  await start.pass()
  expect([deleteMessages.mock.calls.length, start.loads()]).toEqual([2, 1])
})

test('keeps what the storage holds of two users, in this version', () => {
  const { cache, chat, clock } = createTestCache()
  const { storage } = cache
  const usersKey = 'TQE_CACHE_RECORDS_zeq.drumlet'
  const user = chat.getUserNode()
  const entry = (id: string, dateline: unknown) => ({ [id]: { id, dateline } })
  storage.set(usersKey, { ...entry('old', 1), ...entry('new', 2), ...entry(user, 0) })
  for (const key of ['TQE_ROSTER_old', 'TQE_ROSTER_new', `TQE_ROSTER_${user}`]) storage.set(key, 'kept')

  cache.checkLocalCache()
  expect(storage.get(usersKey)).toEqual({ ...entry(user, clock.now()), ...entry('new', 2) })
  const left = () => ['old', 'new', user].map(id => storage.get(`TQE_ROSTER_${id}`))
  expect(left()).toEqual([undefined, 'kept', undefined])

  storage.set(`TQE_ROSTER_${user}`, 'kept')
  storage.set(usersKey, 'no record')
  cache.checkLocalCache()
  expect([left()[2], storage.get(usersKey)]).toEqual(['kept', entry(user, clock.now())])
})

test('stores changed groups before it says how far they were told', async () => {
  let finish = () => {}
  const insertGropinfo = async (_groups: unknown, outcome?: { success?: () => void }) =>
    void (finish = outcome!.success!)
  const { cache, callsOf } = createTestCache({ database: { digest: { insertGropinfo } } })
  const page = { onRemoteGroupLoaded: vi.fn(), onGetGroupInfoByImGroupId: vi.fn() }
  cache.callbacks = page
  const group = { id: 'g1', creater: '', members: [{ jid: '1002.zeq.drumlet@im.test' }] }

  storeGroupChanges(KWIMCache, { roomItems: [group], ts: 7 }, 5)
  expect(callsOf('digest.deleteGroupMembers')).toEqual([{ groupId: 'g1' }])
  expect(callsOf('manager.saveTime')).toEqual([])
  finish()
  expect(callsOf('manager.saveTime')).toEqual([{ keyword: 'groupTs', since: 5, time: 7 }])
  expect(Object.values(page).map(callback => callback.mock.calls)).toEqual([[[['g1']]], [[['g1']]]])

  storeGroupChanges(KWIMCache, { ts: 8 }, 7)
  expect(callsOf('manager.saveTime')[1]).toEqual({ keyword: 'groupTs', since: 7, time: 8 })
})
