import type { Member, People, Space } from '../account/people'
import type { Call } from '../http/call'
import { type OrganisationUnit, partnerPosts, partnerUnits, units } from './organisation'
import { ownTenant, partnerTenant, tenantOf } from './tenantOf'

export const unitsOf = (tenant: string): OrganisationUnit[] =>
  tenant === partnerTenant ? partnerUnits : units

/** The member as a company knows him: with the department and the title that he has there. */
export function memberIn(tenant: string, member: Member): Member {
  const post = tenant === partnerTenant ? partnerPosts[member.id] : undefined
  if (!post) return member
  const [department, title] = post
  const departmentName = partnerUnits.find(({ id }) => id === department)?.name ?? ''
  return { ...member, department, departmentName, title }
}

export const membersIn = (people: People, tenant: string): Member[] =>
  people
    .all()
    .filter(({ id }) => people.spacesOf(id).some(space => space.tenant === tenant))
    .map(member => memberIn(tenant, member))

/** The company in which the one who asks meets a member: that of the request, else the member's own. */
export function metIn(call: Call, member: number): Space | undefined {
  const theirs = call.backend.people.spacesOf(member)
  return theirs.find(({ tenant }) => tenant === tenantOf(call)) ?? theirs[0]
}

/** The member as the company knows him in which the one who asks meets him. */
export const asMet = (call: Call, member: Member): Member =>
  memberIn(metIn(call, member.id)?.tenant ?? ownTenant, member)
