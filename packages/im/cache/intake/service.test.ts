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
