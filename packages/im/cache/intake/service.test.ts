import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type StoringMember, createStoringMember } from '#im/client/testing/storingMember'
import { type Service, startService } from '#service'
import { createCacheMember } from '../testing/cacheMember'

let service: Service
let other: StoringMember
beforeAll(async () => {
  service = await startService({ conversations: false })
  other = createStoringMember(service, 2003)
  await other.signIn()
})
afterAll(async () => {
  other.leave()
  await service.stop()
})

test('a message arrives, is read, and is taken back', async () => {
  const { cache, signIn, leave, messagesWith } = createCacheMember(service, 1001)
  await signIn()
  const [messages, digests] = [cache.getMessageManager(), cache.getDigestManager()]
  const entry = () => digests.getConversation('2003')
  for (const id of ['m1', 'm2']) other.chat.sendTextMessage({ id, to: '1001', type: 'chat', msg: id })
  await vi.waitFor(() => expect(entry()).toMatchObject({ unreadNum: 2, digest: 'm2' }))

  other.chat.revokeMessage({ id: 'm2', to: '1001', type: 'chat' })
  await vi.waitFor(() => expect(messages.get('m2')?.data.contentType).toBe(13))
  expect(entry()?.unreadNum).toBe(1)
  await vi.waitFor(() => expect(messagesWith('2003').map(({ matchText }) => matchText)).toEqual(['m1', '']))

  messages.sendTextMessage({ to: '2003', msgId: 'own', content: '收到' })
  await vi.waitFor(() => expect(messages.get('own')?.sendState).toBe('unreaded'))
  const sessionVersion = messages.get('own')!.sessionVersion
  other.chat.sendReadedReceiptsPacket({ id: 'own', to: '1001', type: 'chat', sessionVersion })
  await vi.waitFor(() => expect(messages.get('own')?.sendState).toBe('readed'))
  leave()
})

test('counts and marks are right after an absence in which messages were read and taken back', async () => {
  const writer = createStoringMember(service, 2005)
  const { cache, chat, signIn, leave, rows } = createCacheMember(service, 2006)
  await Promise.all([writer.signIn(), signIn()])
  const messages = cache.getMessageManager()
  const unread = () => cache.getDigestManager().get('2005')?.unreadNum
  const write = (id: string) => service.control.message({ id, from: 2005, to: 2006, content: id })
  const revoke = (id: string) =>
    new Promise((success, error) =>
      writer.chat.revokeMessage({ id, to: '2006', type: 'chat', success, error }),
    )

  messages.sendTextMessage({ to: '2005', msgId: 'asked', content: '在吗' })
  await vi.waitFor(() => expect(messages.get('asked')?.sendState).toBe('unreaded'))
  chat.disConnect()
  writer.chat.sendReadedReceiptsPacket({ id: 'asked', to: '2006', type: 'chat', sessionVersion: 1 })
  await vi.waitFor(() => expect(JSON.stringify(service.control.frames(2005))).toContain('"state":2'))
  chat.connect()
  await vi.waitFor(() => expect(messages.get('asked')?.sendState).toBe('readed'))

  for (const id of ['r1', 'r2', 'r3']) write(id)
  await revoke('r1')
  await vi.waitFor(() => expect(unread()).toBe(2))
  chat.disConnect()
  for (const id of ['r4', 'r5']) write(id)
  await Promise.all(['r2', 'r4'].map(revoke))
  chat.connect()
  // for the next start, too
  const stored = () => JSON.stringify(rows('SELECT unreadNotVisibleMsgIds FROM digest')).match(/r\d/g)
  await vi.waitFor(() => expect(stored()?.sort()).toEqual(['r1', 'r2', 'r4']))
  expect(unread()).toBe(2)
  writer.leave()
  leave()
})

test('a group comes with its people when others invite the user, and goes when they remove him', async () => {
  const onGetGroupInfoByImGroupId = vi.fn()
  const onKickedOutByGroup = vi.fn()
  const { cache, signIn, leave, rows } = createCacheMember(service, 1001, {
    onGetGroupInfoByImGroupId,
    onKickedOutByGroup,
  })
  await signIn()
  const { id } = service.control.createGroup({ name: '周会', owner: 2003, members: [2001] })
  other.chat.inviteGroupMember({ to: id, members: ['1001'] })
  await vi.waitFor(() => expect(onGetGroupInfoByImGroupId).toHaveBeenCalledWith([id]))
  expect(cache.getGroupManager().get(id)).toMatchObject({ name: '周会', numberOfMembers: 3 })
  const storedMembers = () => rows('SELECT memberId FROM groupMember WHERE groupId = ?', id).length
  await vi.waitFor(() => expect(storedMembers()).toBe(3))

  other.chat.sendTextMessage({ id: 'g1', to: id, type: 'groupchat', msg: '大家好' })
  await vi.waitFor(() => expect(cache.getDigestManager().get(id)?.digest).toContain('大家好'))
  other.chat.kickGroupMember({ to: id, member: '1001' })
  await vi.waitFor(() => expect(onKickedOutByGroup).toHaveBeenCalledOnce())
  expect([cache.getGroupManager().get(id), cache.getDigestManager().get(id)]).toEqual([undefined, undefined])
  await vi.waitFor(() => expect(storedMembers()).toBe(0))
  leave()
})

test('a thousand messages that were missed change the list once for each batch', async () => {
  const groups = Array.from({ length: 10 }, (_, n) =>
    service.control.createGroup({ name: `项目${n}`, owner: 2003, members: [1001] }),
  )
  for (let n = 1; n <= 100; n++) {
    for (const { id } of groups) {
      service.control.message({ from: 2003, to: id, type: 'groupchat', content: `第${n}条` })
    }
  }
  const { cache, changedLists, signIn, leave, rows } = createCacheMember(service, 1001, {}, 1)
  await signIn()
  const digests = cache.getDigestManager()
  const storedMessages = () => rows("SELECT id FROM newMessage WHERE content LIKE '%第%条%'").length
  await vi.waitFor(() => expect(storedMessages()).toBe(1000), 20_000)
  for (const { id } of groups) expect(digests.getConversation(id)?.unreadNum).toBeGreaterThanOrEqual(100)
  const changes = changedLists.filter(list => list === digests).length
  expect(changes).toBeGreaterThan(0)
  expect(changes).toBeLessThan(3 * groups.length)
  leave()
})
