/*
 * Ties a calendar request to a group of the messenger. One function finds the group and requires
 * that the asker belongs to it, another turns its member ids into people, and the last answers
 * plainly whether the asker is a member. Member ids are numbers in the request but text in the
 * messenger, hence the conversions.
 */
import type { Member } from '../../account/people'
import type { Call } from '../../http/call'
import type { Group } from '../../im/groups'
import { groupOf } from '../link/groupOf'

/** The group that a request names, to which the one who asks belongs. */
export function groupIn(call: Call): Group {
  const group = groupOf(call)
  call.backend.groupActions.require(group.id, String(call.member))
  return group
}

/**
 * A member without a record among the people is left out, as the empty list vanishes in flatMap.
 */
export const peopleOf = ({ backend: { messenger, people } }: Call, { id }: Group): Member[] =>
  messenger.groups.memberIds(id).flatMap(member => people.get(member) ?? [])

/**
 * Takes the numeric gid, and looks up the messenger's own id for the membership. An unknown group
 * gives false.
 */
export function isInGroup({ backend, member }: Call, groupId: number): boolean {
  const { groups } = backend.messenger
  const group = groups.byGid(groupId)
  return group !== undefined && groups.memberOf(group.id, String(member)) !== undefined
}
