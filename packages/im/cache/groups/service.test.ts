import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Service, startService } from '#service'
import { knownRecords } from '..'
import { createCacheMember } from '../testing/cacheMember'

let service: Service
beforeAll(async () => {
  service = await startService()
})
afterAll(() => service.stop())

test('a group is created, changed and left, and its people are known by their names', async () => {
  const { cache, rows, signIn, leave } = createCacheMember(service, 1001)
  await signIn()
  const [groups, rosters] = [cache.getGroupManager(), cache.getRosterManager()]
  const ask = <Result>(
    call: (callbacks: { success: (result: Result) => void; error: () => void }) => unknown,
  ) => new Promise<Result>((success, error) => void call({ success, error }))

  const stranger = await ask(callbacks => rosters.getRosterInfo({ id: '3005', ...callbacks }))
  expect(stranger).toMatchObject({ id: '3005', name: '沈梦瑶', vltUserId: 'u3005' })
  await vi.waitFor(() =>
    expect(rows('SELECT name FROM roster WHERE id = 3005')).toEqual([{ name: '沈梦瑶' }]),
  )

  const members = ['2001', '2002', '2003']
  const group = await ask<{ id: string }>(callbacks =>
    groups.createChatGroup({ name: '新项目', members, ...callbacks }),
  )
  const { id } = group
  const loaded = await ask<{ array: { roster?: { name: string } }[] }>(callbacks =>
    groups.getGroupMembers({ id, strong: true, ...callbacks }),
  )
  expect(loaded.array.map(({ roster }) => roster?.name).toSorted()).toEqual(
    ['张三', '李四', '王五', '赵六'].toSorted(),
  )

  await ask(callbacks => groups.modifyChatGroupInfo({ to: id, name: '老项目', ...callbacks }))
  await ask(callbacks => groups.kickGroupMember({ to: id, member: '2003', ...callbacks }))
  await ask(callbacks => groups.transferChatGroup({ to: id, newOwner: '2001', ...callbacks }))
  expect(group).toMatchObject({ name: '老项目', length: 3, owner: { id: '2001' } })
  const storedMembers = () => rows('SELECT memberId FROM groupMember WHERE groupId = ?', id).length
  await vi.waitFor(() => expect(storedMembers()).toBe(3))

  await new Promise(infoLoaded => void groups.updateCache({ id, force: true, infoLoaded }))
  const known = { kind: 'other', gid: groups.get(id)!.gid, businessId: undefined }
  expect(known.gid).toMatch(/^\d+$/)
  expect([knownRecords.findGroup(id), knownRecords.findVltUserId('3005')]).toEqual([known, 'u3005'])
  await vi.waitFor(() =>
    expect(rows('SELECT name, gid FROM groupInfo WHERE id = ?', id)).toEqual([
      { name: '老项目', gid: known.gid },
    ]),
  )

  await ask(callbacks => groups.exitChatGroup({ to: id, ...callbacks }))
  expect(groups.get(id)).toBeUndefined()
  await vi.waitFor(() => expect(storedMembers()).toBe(0))
  leave()
})
