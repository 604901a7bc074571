import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ask } from '#im/client'
import { type Service, startService } from '#service'
import { TestDevice } from '#service/testing/imClient'
import { createCacheMember } from '../testing/cacheMember'
import { whileAnswering } from '../testing/whileAnswering'

let service: Service
/** No two messages have the same time, which would leave the order of their conversations open. */
let passed = 0
beforeAll(async () => {
  service = await startService({ conversations: false, now: () => Date.now() + passed++ })
})
afterAll(() => service.stop())

test('what was missed is listed at the sign-in, and stored in idle time', async () => {
  const { id: group } = service.control.createGroup({ name: '周会', owner: 1001, members: [2003] })
  for (const to of [1001, group]) {
    for (const content of ['一', '二', '三']) {
      service.control.message({ from: 2003, to, content, type: to === group ? 'groupchat' : 'chat' })
    }
  }
  const allDigestLoaded = vi.fn()
  const member = createCacheMember(service, 1001, { allDigestLoaded })
  await member.signIn()
  await vi.waitFor(() => expect(allDigestLoaded).toHaveBeenCalledOnce(), 10_000)
  const digests = member.cache.getDigestManager()
  for (const id of ['2003', group]) {
    const entry = digests.getConversation(id)!
    expect(entry).toMatchObject({ digest: '三', from: { id } })
    expect(entry.unreadNum).toBeGreaterThanOrEqual(3)
    await vi.waitFor(() => expect(member.messagesWith(id)).toHaveLength(entry.sessionVersion))
    expect(member.rows('SELECT value FROM cache WHERE keyword = ?', `${id}_1`)).toEqual([
      { value: String(entry.sessionVersion) },
    ])
  }

  const { target } = await new Promise<{ target?: object }>((success, error) =>
    digests.removeRecentDigest({ id: '2003', type: 'chat', success, error }),
  )
  expect([digests.get('2003'), target]).toEqual([undefined, digests.get(group)])
  member.leave()
})

test('a list that was on its way neither takes off what was written in since, nor brings back what was taken off', async () => {
  const allDigestLoaded = vi.fn()
  const { cache, signIn, leave, rows } = createCacheMember(service, 2006, { allDigestLoaded })
  const write = (from: number) => service.control.message({ from, to: 2006, content: '在吗' })
  const lastPull = () => JSON.stringify(rows("SELECT value FROM cache WHERE keyword = 'digestTs'"))
  const digests = cache.getDigestManager()
  const unread = () => ['2001', '2002', '2003'].map(id => digests.get(id)?.unreadNum)
  const stored = () =>
    rows("SELECT id, sessionVersion, readedVersion FROM digest WHERE id LIKE '200_' ORDER BY id")
  const takeOff = (id: string) => ask(digests.removeRecentDigest, { id, type: 'chat' as const })

  for (const from of [2001, 2002, 2003]) write(from)
  await signIn()
  await vi.waitFor(() => expect(allDigestLoaded).toHaveBeenCalled())
  for (const from of [2002, 2003]) write(from)
  await takeOff('2001')
  await vi.waitFor(() => expect(unread()).toEqual([undefined, 2, 2]))

  const before = lastPull()
  const path = '/sysadmin/rest/user/drumlet/zeq/2006/contactsmessage/digests'
  await whileAnswering(
    service,
    path,
    () => cache.initLoadModules(),
    async () => {
      cache.getMessageManager().renderMessageList('2003')
      for (const from of [2001, 2003]) write(from)
      await takeOff('2002')
      await vi.waitFor(() => expect(unread()).toEqual([2, undefined, 1]))
    },
  )
  await vi.waitFor(() => expect(lastPull()).not.toBe(before))
  expect(unread()).toEqual([2, undefined, 1])
  // for the next start, too
  await vi.waitFor(() =>
    expect(stored()).toMatchObject([
      { id: '2001', sessionVersion: 2 },
      { id: '2003', sessionVersion: 3, readedVersion: 2 },
    ]),
  )
  leave()
})

test('a conversation that was taken off the list is back with a new message, though the answer comes after it', async () => {
  const { cache, signIn, leave } = createCacheMember(service, 2007)
  const digests = cache.getDigestManager()
  const write = (content: string) => service.control.message({ from: 2001, to: 2007, content })
  const shows = (digest?: string) => vi.waitFor(() => expect(digests.get('2001')?.digest).toBe(digest))
  write('在吗')
  await signIn()
  await shows('在吗')
  const removed = vi.fn()
  await whileAnswering(
    service,
    '/sysadmin/rest/user/drumlet/zeq/2007/remove/contacts/user/2001',
    () => digests.removeRecentDigest({ id: '2001', type: 'chat', success: removed }),
    async () => {
      await shows(undefined)
      write('还有一件事')
      await shows('还有一件事')
    },
  )
  await vi.waitFor(() => expect(removed).toHaveBeenCalled())
  // with what he had not read before
  await vi.waitFor(() => expect(digests.get('2001')).toMatchObject({ digest: '还有一件事', unreadNum: 2 }))
  leave()
})

test('what is unread is counted whole, though messages come and are stored before the first list', async () => {
  const { cache, signIn, leave } = createCacheMember(service, 2009)
  const digests = cache.getDigestManager()
  const write = () => service.control.message({ from: 2001, to: 2009, content: '在吗' })
  const counts = (unread: number) => vi.waitFor(() => expect(digests.get('2001')?.unreadNum).toBe(unread))
  for (let written = 0; written < 3; written++) write()
  const path = '/sysadmin/rest/user/drumlet/zeq/2009/contactsmessage/digests'
  await whileAnswering(
    service,
    path,
    () => void signIn(),
    async () => {
      // what is written before that comes with the list
      await vi.waitFor(() => expect(cache.chat.isOnline()).toBe(true))
      write()
      await counts(1)
      write()
      await counts(2)
      await digests.showStored()
    },
  )
  await counts(5)
  leave()
})

test('a conversation whose newest message was deleted on the phone shows the one before, in its place', async () => {
  const removeMessage = async (id: string, ids: string[]) => {
    await cache.database.message.insertDeleteMsg(ids)
    await digests.getLocalDigest(id)
  }
  const { cache, signIn, leave, rows } = createCacheMember(service, 2008, { removeMessage })
  const digests = cache.getDigestManager()
  const write = (from: number, content: string) => service.control.message({ from, to: 2008, content })
  const shows = (...lines: string[]) =>
    vi.waitFor(() => {
      const shown = digests.getAll().flatMap(({ id, digest }) => (/^200[12]$/.test(id) ? [digest] : []))
      expect(shown).toEqual(lines)
    })
  const phone = await TestDevice.connect(service, 2008, 'android-v2.8')
  const chatId = cache.chat.getJIDUtil().buildConversationJID('2001', 'chat')
  const remove = ({ id }: { id: string }) =>
    phone.rest('POST', 'remove/userChat/message', { chatId, packetIds: [id] })

  write(2002, '早')
  await signIn()
  await shows('早')
  for (const day of ['周二', '周三']) {
    cache.logout()
    write(2001, day)
    await remove(write(2001, '写错了'))
    await signIn()
    await shows(day, '早')
  }

  write(2002, '午')
  const known = write(2001, '又写错了')
  await shows('又写错了', '午')
  // what is pushed now is lost
  service.control.drop(2008, { silent: true })
  await remove(known)
  cache.initLoadModules()
  await shows('午', '周三')

  cache.logout()
  await signIn()
  await shows('午', '周三')
  const lastPull = () => JSON.stringify(rows("SELECT value FROM cache WHERE keyword = 'digestTs'"))
  const before = lastPull()
  let listed = known
  service.control.holdBack(() => (listed = write(2001, '还是写错了')))
  const path = '/sysadmin/rest/user/drumlet/zeq/2008/contactsmessage/digests'
  await whileAnswering(
    service,
    path,
    () => cache.initLoadModules(),
    () => remove(listed),
  )
  await vi.waitFor(() => expect(lastPull()).not.toBe(before))
  await shows('午', '周三')
  phone.close()
  leave()
})
