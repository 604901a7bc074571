import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Service, startService } from '#service'
import { createMember } from './testing/member'
import type { IMOptions } from './types'

let service: Service
beforeAll(async () => {
  service = await startService()
})
afterAll(() => service.stop())

async function signIn(id: number, hooks?: IMOptions) {
  const member = createMember(service, id, hooks)
  await member.signIn()
  return member
}

test('a group from its first day to its last', async () => {
  const other = { onGroupUpdate: vi.fn(), onKickedOutGroup: vi.fn(), onTransferGroupOwner: vi.fn() }
  const [owner, member] = [await signIn(1001), await signIn(2003, other)]
  const { id } = await owner.ask<{ id: string }>('createChatGroup', { name: '周会', members: ['2003'] })
  await vi.waitFor(() =>
    expect(other.onGroupUpdate).toHaveBeenCalledWith(expect.objectContaining({ id, name: '周会' })),
  )
  const list = await member.ask<{ roomItems: object[]; ts: number }>('getChatGroups')
  expect(list.roomItems).toContainEqual(expect.objectContaining({ id, name: '周会', creater: '1001' }))

  await owner.ask('modifyChatGroupInfo', { to: id, name: '例会' })
  await owner.ask('addAnnounce', { to: id, content: '周一十点' })
  await owner.ask('setGroupSafeModel', { mucid: id })
  await member.ask('modifyGroupNickName', { to: id, nickName: '小李' })
  expect(await member.ask('getChatGroupInfo', { id })).toMatchObject({
    name: '例会',
    safeModel: true,
    announcement: { content: '周一十点' },
  })
  await owner.ask('addAnnounce', { to: id, content: '周二十点' })
  expect(await owner.ask('queryAnnouncePage', { to: id })).toMatchObject({ list: [{ content: '周一十点' }] })
  expect(await owner.ask('getGroupMembers', { id })).toMatchObject([
    { id: '1001' },
    { id: '2003', nickname: '小李' },
  ])

  await expect(member.ask('kickGroupMember', { to: id, member: '1001' })).rejects.toThrow('40301')
  await owner.ask('transferChatGroup', { to: id, newOwner: '2003' })
  await member.ask('dismissChatGroup', { to: id })
  await vi.waitFor(() => expect(other.onKickedOutGroup).toHaveBeenCalled())
  const changes = await member.ask<{ leftRooms: string[] }>('getChatGroups', { startDate: list.ts })
  expect(changes.leftRooms).toEqual([id])
  owner.chat.logout()
  member.chat.logout()
})

test('everything else that the user has', async () => {
  const { chat, ask, httpIM } = await signIn(1001)
  expect(await ask('getBatchVCards', { id: '2003' })).toMatchObject({ id: '2003', name: expect.any(String) })
  await ask('getRosterItems')
  expect(await ask('getRostersPresence', { username: ['1001'] })).toEqual([
    { userid: '1001', presence: [{ available: 1 }] },
  ])
  await ask('mute', { to: '2003', type: 'chat' })
  expect(await ask('getProfile')).toMatchObject({ muteItems: { 2003: { type: 'chat' } }, userId: '1001' })
  const { list } = await ask<{ list: { jid: string; id: string }[] }>('getRecentDigest')
  expect(list.length).toBeGreaterThan(3)
  const [{ jid } = { jid: '' }] = list
  expect(await ask('getDigestVersion', { ids: [jid] })).toHaveProperty([jid, 'sessionVersion'])
  const accounts = await ask<string>('getPubAccount')
  const [account] = JSON.parse(accounts) as { id: string }[]
  expect(await ask('getBatchPubInfos', { id: account?.id })).toMatchObject({ id: account?.id })
  for (const name of ['getTodoDigest', 'getNotifyUnread', 'getMessageTemplate', 'getHistoryTodo2'] as const) {
    await ask(name)
  }

  const form = new FormData()
  form.append('file', new Blob(['正文']), 'a.txt')
  const upload = chat.getFileUrl('x')!.replace(/download.*/, 'upload')
  const { attachId } = await httpIM.post<{ attachId: string }>(upload, form)
  expect(await (await fetch(chat.getFileUrl(attachId)!)).text()).toBe('正文')
  chat.logout()
})
