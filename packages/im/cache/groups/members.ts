import { isRobot } from '#common/ids'
import { BaseList } from '#im/client'
import { KWIMCache } from '../cache'
import type { MemberUpdate } from '../types'
import type { IMGroup } from './group'
import { IMGroupMember } from './groupMember'

export interface MemberChange {
  members?: readonly MemberUpdate[] | Record<string, MemberUpdate> | null
  /** They come from the local table, whose names and photos are older than those of the contacts. */
  loadDB?: boolean | null
  removeMember?: { id: string } | null
}

const byJoinDate = (one: IMGroupMember, other: IMGroupMember) => one.joinDate - other.joinDate

const idOf = ({ id, jid }: MemberUpdate) => id || KWIMCache.chat.getJIDUtil().getID(jid)

/** Merges members into a group, or takes one out. Whoever is not named stays. False when there was nothing to do. */
export function changeMembers(group: IMGroup, { members, loadDB, removeMember }: MemberChange): boolean {
  if (removeMember?.id) {
    group.remove(removeMember.id)
    group.numberOfMembers = Math.max(group.numberOfMembers - 1, 0)
    return true
  }
  const given = typeof members === 'object' ? Object.values(members ?? {}) : []
  for (const member of given) {
    const id = idOf(member)
    if (id) mergeMember(group, id, loadDB ? { ...member, id, name: '', photo: '' } : { ...member, id })
  }
  return given.length > 0
}

function mergeMember(group: IMGroup, id: string, update: MemberUpdate): void {
  if (update.messageVersionWhenJoin && id === KWIMCache.chat.getUserID()) {
    group.messageVersionWhenJoin = update.messageVersionWhenJoin
  }
  const known = group.get(id)
  const joinDate = known?.joinDate
  known?.build(update)
  const member = known ?? new IMGroupMember(update)
  if (member.joinDate !== joinDate) group.setInOrder(id, member, byJoinDate)
  if (member.affiliation === 'owner') group.owner = member
  if (member.affiliation === 'admin') {
    group.administrator ??= new BaseList()
    group.administrator.set(id, member, byJoinDate)
  } else if (update.affiliation) group.administrator?.remove(id)
}

interface Named {
  id?: string | null
  name?: string | null
  roster?: { name: string }
}

/** The names of the first members. The user's own is left out. */
export function firstNames(
  members: Iterable<Named>,
  most: number,
  isLeftOut?: (member: Named) => boolean,
): string[] {
  const me = KWIMCache.chat.getUserID()
  const names = []
  for (const member of members) {
    const name = member.roster?.name || member.name
    if (name && member.id !== me && !isLeftOut?.(member)) names.push(name)
    if (names.length === most) break
  }
  return names
}

/** What a group of these people is called when nobody has given it a name. */
export const jointName = (members: Iterable<Named>): string =>
  firstNames(members, 4, ({ id }) => isRobot(id)).join('、')
