import type { Member } from '../account/people'
import type { Call } from '../http/call'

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
