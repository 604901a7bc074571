import type { Member } from '../account/people'
import type { Call } from '../http/call'

/** The members whom the one who asks shares a space with. */
export function colleagues(call: Call): Member[] {
  const { people } = call.backend
  const spaces = new Set(people.spacesOf(call.member).map(({ id }) => id))
  return people.all().filter(member => people.spacesOf(member.id).some(({ id }) => spaces.has(id)))
}

/** A member as the lists of the contacts show one. */
export const person = (member: Member) => ({
  memberId: member.id,
  vltUserId: `u${member.id}`,
  avatar: member.photo,
  name: member.name,
  userName: member.name,
  extendName: member.title,
  dutyName: member.title,
  deptName: member.departmentName,
  orgName: '',
  mobile: member.mobile,
  email: member.email,
  isMainJob: 1,
  isPrincipal: 0,
  isDigitalStaff: 0,
})

export const personPage = <Item>(call: Call, items: Item[]) => ({
  contactsUserInfoList: call.page(items),
  total: items.length,
})
