import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ask } from '#im/client'
import { createStoringMember } from '#im/client/testing/storingMember'
import { type Service, startService } from '#service'
import { knownRecords } from '..'
import { createCacheMember } from '../testing/cacheMember'
import { whileAnswering } from '../testing/whileAnswering'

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

test('no answer that was on its way takes back what has become of groups meanwhile', async () => {
  const owner = createStoringMember(service, 2001)
  const { cache, rows, signIn, leave } = createCacheMember(service, 1001)
  const found = (name: string) =>
    service.control.createGroup({ name, owner: 2001, members: [1001, 2002, 2003] }).id
  const [renamed, smaller, again] = [found('甲'), found('乙'), found('丙')]
  await Promise.all([owner.signIn(), signIn()])
  const groups = cache.getGroupManager()
  const { chat } = owner
  const own = '/sysadmin/rest/user/drumlet/zeq/1001'
  const lastPull = () => JSON.stringify(rows("SELECT value FROM cache WHERE keyword = 'groupTs'"))
  const namesOf = (id: string) => [
    groups.get(id)?.name,
    ...rows('SELECT name FROM groupInfo WHERE id = ?', id),
  ]
  const membersOf = (id: string) => [
    groups.get(id)?.keys().toSorted(),
    rows('SELECT memberId FROM groupMember WHERE groupId = ? ORDER BY memberId', id).map(
      row => (row as { memberId: string }).memberId,
    ),
  ]
  const holds = (read: (id: string) => unknown[], id: string, expected: unknown[]) =>
    vi.waitFor(() => expect(read(id)).toEqual(expected))
  const both = (...ids: string[]) => [ids, ids]

  await vi.waitFor(() => expect(lastPull()).toContain('value'))
  for (const id of [renamed, smaller]) await ask(chat.modifyChatGroupInfo, { to: id, name: '旧' })
  await ask(chat.kickGroupMember, { to: again, member: '1001' })
  await holds(membersOf, again, [undefined, []])

  const before = lastPull()
  await whileAnswering(
    service,
    `${own}/room/increAndLeave`,
    () => cache.initLoadModules(),
    async () => {
      await ask(chat.modifyChatGroupInfo, { to: renamed, name: '新' })
      await ask(chat.kickGroupMember, { to: smaller, member: '2003' })
      await ask(chat.inviteGroupMember, { to: again, members: ['1001'] })
      await holds(membersOf, smaller, both('1001', '2001', '2002'))
      await holds(membersOf, again, both('1001', '2001', '2002', '2003'))
    },
  )
  await vi.waitFor(() => expect(lastPull()).not.toBe(before))
  await holds(namesOf, renamed, ['新', { name: '新' }])
  await holds(membersOf, smaller, both('1001', '2001', '2002'))
  await holds(membersOf, again, both('1001', '2001', '2002', '2003'))

  const loaded = vi.fn()
  const askForMembers = () => void groups.getGroupMembers({ id: again, strong: true, success: loaded })
  await whileAnswering(service, `${own}/room/members/page`, askForMembers, async () => {
    await ask(chat.kickGroupMember, { to: again, member: '2002' })
    await holds(membersOf, again, both('1001', '2001', '2003'))
  })
  await vi.waitFor(() => expect(loaded).toHaveBeenCalled())
  expect(membersOf(again)).toEqual(both('1001', '2001', '2003'))

  const infoLoaded = vi.fn()
  const askForInfo = () => void groups.updateCache({ id: again, force: true, infoLoaded })
  await whileAnswering(service, `${own}/room/info`, askForInfo, async () => {
    await ask(chat.modifyChatGroupInfo, { to: again, name: '丁' })
    await holds(namesOf, again, ['丁', { name: '丁' }])
  })
  await vi.waitFor(() => expect(infoLoaded).toHaveBeenCalled())
  expect(groups.get(again)?.name).toBe('丁')
  owner.leave()
  leave()
})
