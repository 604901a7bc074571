import { fieldsOf, recordsOf, textOf } from '#common/json'
import type { UserInfo } from '#common/userInfo'
import { KWIMCache } from '#im/cache'

/** Somebody who will belong to the group. Picker, chips and request share the record. */
export interface LaunchGroupMember {
  member_id: string
  id: string
  name: string
  avatar: string
  previousFlag: true
  /** The creator and the company's assistants stay. */
  isEditable: boolean
  /** 1: digital staff, whom the service is told of apart. */
  isDigitalStaff: number
  dept_name?: string
  organization_name?: string
}

export const isAiAssistant = (id: string): boolean =>
  (KWIMCache.getRosterManager().aiAssist ?? []).some(({ memberId }) => String(memberId) === id)

function memberOf(source: unknown, creator: string): LaunchGroupMember {
  const { member_id, name, avatar, isDigitalStaff, dept_name, organization_name } = fieldsOf(source)
  const id = textOf(member_id)
  return {
    member_id: id,
    id,
    name: textOf(name),
    avatar: textOf(avatar),
    previousFlag: true,
    isEditable: id !== creator && !isAiAssistant(id),
    isDigitalStaff: Number(isDigitalStaff) || 0,
    ...(dept_name ? { dept_name: textOf(dept_name) } : {}),
    ...(organization_name ? { organization_name: textOf(organization_name) } : {}),
  }
}

/** Everybody once, the creator always. Groups and departments among the records are no members. */
export function membersOf(records: unknown, { member_id = '', name, photo }: UserInfo): LaunchGroupMember[] {
  const chosen = recordsOf(records)
    .map(record => memberOf(record, member_id))
    .filter(({ id }) => id)
  const own = { member_id, name, avatar: photo, isDigitalStaff: 0 }
  const all = chosen.some(({ id }) => id === member_id) ? chosen : [memberOf(own, member_id), ...chosen]
  const first = new Map<string, LaunchGroupMember>()
  for (const member of all) if (!first.has(member.id)) first.set(member.id, member)
  return [...first.values()]
}

/** Whoever is left when the user takes all others out. */
export const fixedMembersOf = (members: readonly LaunchGroupMember[]) =>
  members.filter(({ isEditable }) => !isEditable)

const longestName = 200

/** A cooperation group is called after the first members besides its creator. */
export const getNormalGroupName = (members: readonly LaunchGroupMember[]): string =>
  members
    .slice(1, 5)
    .map(({ name }) => name)
    .join('、')
    .slice(0, longestName)

/** Digital staff are named apart; of the other assistants the service knows by itself. */
export function splitMembers(members: readonly LaunchGroupMember[]) {
  const isStaff = ({ isDigitalStaff }: LaunchGroupMember) => isDigitalStaff === 1
  return {
    assistantList: members.filter(isStaff).map(({ id }) => id),
    memberIdList: members.filter(member => !isStaff(member) && !isAiAssistant(member.id)).map(({ id }) => id),
  }
}
