import { isRobot } from '#common/ids'
import type { IMGroup } from '#im/cache/groups/group'
import type { IMGroupMember } from '#im/cache/groups/groupMember'

/** By name, initials or spelling; in capitals or not. */
export function matchesKeyword({ roster }: IMGroupMember, keyword: string): boolean {
  const wanted = keyword.toLowerCase()
  const { name = '', initial = '', integrated = '' } = roster ?? {}
  return [name, initial, integrated].some(text => text.toLowerCase().includes(wanted))
}

const filtered = (members: IMGroupMember[], keyword: string) =>
  keyword ? members.filter(member => matchesKeyword(member, keyword)) : members

/** Those who became administrators first stand first. */
export const administratorsOf = (group: IMGroup): IMGroupMember[] =>
  group.array
    .filter(({ affiliation }) => affiliation === 'admin')
    .toSorted((one, other) => one.assignAdminTime - other.assignAdminTime)

/** While an owner changes there may be two: the last one is it. */
export const ownerOf = (group: IMGroup): IMGroupMember[] =>
  group.array.filter(({ affiliation }) => affiliation === 'owner').slice(-1)

export const ordinaryMembersOf = (group: IMGroup): IMGroupMember[] =>
  group.array.filter(({ id, affiliation }) => affiliation === 'member' && !isRobot(id))

/** The people of a group in the order in which they are shown. */
export const listMembers = (group: IMGroup, keyword = ''): IMGroupMember[] =>
  filtered([...ownerOf(group), ...administratorsOf(group), ...ordinaryMembersOf(group)], keyword)

export const listAdministrators = (group: IMGroup, keyword = ''): IMGroupMember[] =>
  filtered([...ownerOf(group), ...administratorsOf(group)], keyword)
