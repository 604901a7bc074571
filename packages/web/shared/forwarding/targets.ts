/*
 * Brings what the member picker returns into one list of targets. Its records name the same thing
 * by different fields, so each kind has a mapping that takes the first filled one.
 * `splitNoCommonTenantMembers` changes the result in place and has to run before
 * `normalizeSelectedMembers` where strangers are to be left out.
 */
import type { MemberPickerResult as PickerResult } from '#common/hostedPages'
import { type Fields, fieldsOf, recordsOf, textIn, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'

export type { PickerResult }

/** Somebody or something that the user picked. A person goes by `member_id`, all others by `id`. */
export interface SelectedTarget {
  id?: string
  type?: string
  name?: string
  messageText?: string
  memberId?: string
  member_id?: string
  avatar?: string
  vltUserId?: string
  isRequired?: unknown
  isDigitalStaff?: unknown
  gid?: string
  imGroupId?: string
  groupType?: string
  groupName?: string
  groupLogo?: string
  zeqDeptId?: string
}

/** The first of the fields that says something. */
const firstOf = (record: Fields, ...names: string[]) => names.map(name => textOf(record[name])).find(Boolean)

/**
 * Sets no `id`, so whoever addresses a target has to fall back to `member_id`.
 */
const memberTarget = (member: Fields): SelectedTarget => ({
  memberId: textOf(member.memberId),
  member_id: firstOf(member, 'member_id', 'memberId'),
  type: 'chat',
  name: firstOf(member, 'name', 'userName'),
  avatar: textIn(member.avatar),
  vltUserId: firstOf(member, 'vltUserId'),
  isRequired: member.isRequired,
  isDigitalStaff: member.isDigitalStaff,
})

/**
 * `id` and `imGroupId` stand in for each other: a record with only `imGroupId: 'g'` gets 'g' for
 * both.
 */
const groupTarget = (group: Fields): SelectedTarget => ({
  gid: firstOf(group, 'gid'),
  imGroupId: firstOf(group, 'imGroupId', 'id'),
  id: firstOf(group, 'id', 'imGroupId', 'gid'),
  type: firstOf(group, 'type') ?? 'groupchat',
  groupType: firstOf(group, 'groupType') ?? 'group',
  groupName: firstOf(group, 'groupName', 'name'),
  groupLogo: firstOf(group, 'groupLogo', 'photo', 'avatar'),
})

/**
 * The fields after the spread win: a record with type 'other' still becomes a 'groupchat'.
 * `groupType` is read from the record again, since `groupTarget` has already filled a missing one
 * with 'group'.
 */
const collaborationTarget = (group: Fields): SelectedTarget => ({
  ...groupTarget(group),
  type: 'groupchat',
  groupType: firstOf(group, 'groupType') ?? 'cooperation',
})

const departmentTarget = (department: Fields): SelectedTarget => ({
  id: firstOf(department, 'deptId'),
  zeqDeptId: firstOf(department, 'zeqDeptId'),
  name: firstOf(department, 'deptName'),
})

/** Everything that the user picked, in one list. */
export function normalizeSelectedMembers(result: PickerResult): SelectedTarget[] {
  const { members, groups, collaborationGroups, depts, messageText } = result
  return [
    ...recordsOf(members).map(memberTarget),
    ...recordsOf(groups).map(groupTarget),
    ...recordsOf(collaborationGroups).map(collaborationTarget),
    ...recordsOf(depts).map(departmentTarget),
  ].map(target => ({ ...target, messageText }))
}

/** Takes the members who share no tenant with the user out of the result, and gives them back. */
export function splitNoCommonTenantMembers(result: PickerResult): Fields[] {
  // Without members the result stays as it is.
  if (!result.members?.length) return []
  const strangers = fieldsOf(KWIMCache.getRosterManager().noCommonTenantRosterId)
  // Members without an id are not given back as strangers, but they do not stay in the result
  // either.
  const known = result.members.filter(member => firstOf(member, 'memberId', 'member_id'))
  // Being a key is enough, whatever value stands there.
  const isStranger = (member: Fields) =>
    Object.hasOwn(strangers, firstOf(member, 'memberId', 'member_id') ?? '')
  // Puts a new array into the caller's result; the array that was there is not changed.
  result.members = known.filter(member => !isStranger(member))
  return known.filter(isStranger)
}
