/*
 * Tests the table of rights for one file: how choices, additions and filters change the rows, and
 * what request comes of them. Before each test the table is loaded from the same stored rights, a
 * group and three members, so every test starts without changes. The group and member 2 have
 * theirs from above, members 1 and 3 have their own.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { serviceApi } from '#http'
import { createTestCache } from '#im/cache/testing/testCache'
import { fileChatOf } from '../fileChat'
import { REMOVE } from './roles'
import { useRights } from './useRights'

const { permissionSet } = serviceApi
let rights: ReturnType<typeof useRights>

const member = (memberId: string, more: object = {}) => ({
  id: `right-${memberId}`,
  memberId,
  memberName: `名${memberId}`,
  roleId: 18,
  ...more,
})

beforeEach(async () => {
  vi.restoreAllMocks()
  const { cache } = createTestCache()
  const entity = cache.getGroupManager().updateCache({ id: 'group_11_5002', name: '研发' })
  vi.spyOn(permissionSet, 'getGroupAuthList').mockResolvedValue({
    authGroup: { id: 'right-group', roleId: 17, authPositionFlag: true, authPositionName: '上级' },
    authMemberList: [member('1'), member('2', { authPositionFlag: true }), member('3')],
  })
  // The id of the manager is a number here, while additions bring theirs as text.
  vi.spyOn(permissionSet, 'getManagerOnAuthTarget').mockResolvedValue({
    list: [{ memberId: 9, name: '群主', affiliation: 'owner' }],
  })
  // Additions start at this level until another is chosen.
  vi.spyOn(permissionSet, 'getGroupDocDefaultPermis').mockResolvedValue({ defaultRoleId: 18 })
  vi.spyOn(permissionSet, 'setMemberFileAuth').mockResolvedValue({})
  const chat = fileChatOf({ id: 'group_11_5002', type: 'groupchat', entity })
  rights = useRights({ chat, fid: 'f', entityType: 1 })
  await rights.load()
})

const row = (key: string) => rights.rows.value.find(one => one.key === key)!
const choose = (key: string, roleId: number) => rights.choose([row(key)], roleId, true)
/**
 * Saves and hands back the last request, so that tests can look at what the service would get.
 */
const sent = async () => {
  await rights.save()
  return vi.mocked(permissionSet.setMemberFileAuth).mock.lastCall![0]
}

test('inherited rights become own ones, and levels are sent together', async () => {
  choose('group', 19)
  choose('2', 19)
  choose('1', 17)
  choose('3', REMOVE)
  // Only 4 and 5 become new rows: 9 is a manager and 1 is in the table already, with the level
  // just chosen for it.
  rights.add([{ memberId: '4' }, { memberId: '5' }, { memberId: '9' }, { memberId: '1' }])
  // The group and member 2 had inherited rights, so they are added at 19 and not modified by id.
  // Member 1 has a right of its own and is changed by that id, and member 3 loses his by id.
  expect(await sent()).toMatchObject({
    fid: 'f',
    groupId: '5002',
    authGroup: { roleId: 19, operation: 1 },
    authMember: {
      addAuthList: [
        { roleId: 19, authObjectIdList: ['2'] },
        { roleId: 18, authObjectIdList: ['4', '5'] },
      ],
      modifyAuthList: [{ roleId: 17, idList: ['right-1'] }],
      delAuthList: ['right-3'],
    },
  })
})

test('an addition keeps its level when more are added, can be taken back and come again', async () => {
  rights.add([{ memberId: '4' }])
  choose('4', 19)
  rights.add([{ memberId: '4' }, { memberId: '5' }])
  expect([row('4').roleId, row('5').roleId]).toEqual([19, 18])
  choose('5', REMOVE)
  // Member 5 was never stored, so taking him back leaves nothing to remove.
  expect(rights.changes.value).toMatchObject({ added: [{ key: '4' }], removed: [] })
  choose('5', 17)
  // The two additions now have levels 19 and 17, and each level makes an entry of its own.
  expect((await sent()).authMember?.addAuthList).toHaveLength(2)
})

test('a search or filter hides rows; "all" ticks those that are left', () => {
  rights.add([{ memberId: '4', name: '新人' }])
  rights.levels.value = new Set([18])
  rights.keyword.value = '名'
  rights.ticked.value = new Set()
  rights.tickAll()
  // The group is out by its level 17 and the new member by a name without the keyword.
  expect([...rights.ticked.value]).toEqual(['1', '2', '3'])
  expect(rights.rolesFor(rights.tickedRows.value)).toHaveLength(3)
  rights.keyword.value = '名1'
  // The ticks themselves are not cleared by the narrower search, but hidden rows do not count as
  // ticked.
  expect(rights.tickedRows.value.every(({ name }) => name.includes('名1'))).toBe(true)
  rights.keyword.value = ''
  rights.levels.value = new Set()
  // Without filters an addition stands right after the managers, before the group and the stored
  // members.
  expect(rights.shown.value.map(({ key }) => key)).toEqual(['owner', '4', 'group', '1', '2', '3'])
})
