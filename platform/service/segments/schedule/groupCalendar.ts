import type { Member } from '../../account/people'
import type { Call } from '../../http/call'
import type { Group } from '../../im/groups'
import { type Appointment, byTime } from '../../work/appointments'
import { groupOf } from '../link/groupOf'

/** The group that a request names, to which the one who asks belongs. */
export function groupIn(call: Call): Group {
  const group = groupOf(call)
  call.backend.groupActions.require(group.id, String(call.member))
  return group
}

export const peopleOf = ({ backend: { messenger, people } }: Call, { id }: Group): Member[] =>
  messenger.groups.memberIds(id).flatMap(member => people.get(member) ?? [])

export function isInGroup({ backend, member }: Call, groupId: number): boolean {
  const { groups } = backend.messenger
  const group = groups.byGid(groupId)
  return group !== undefined && groups.memberOf(group.id, String(member)) !== undefined
}

/**
 * What was made in the group's own calendar, and what the member shares with most of the group. What one or two have
 * arranged is theirs.
 */
export function appointmentsOfGroup(call: Call, from: number, to: number): Appointment[] {
  const { appointments } = call.backend
  const group = groupIn(call)
  const among = new Set(peopleOf(call, group).map(({ id }) => id))
  const isShared = ({ creator, members }: Appointment) => {
    const present = [creator, ...members].filter(id => among.has(id)).length
    return present > 2 && present * 2 > among.size
  }
  const shared = appointments
    .between(call.member, from, to)
    .filter(found => found.groupId !== group.gid && isShared(found))
  return [...appointments.ofGroup(group.gid, from, to), ...shared].sort(byTime)
}
