/*
 * Answers the questions of the contacts pages about departments, their people and agents,
 * outsiders and chat groups. Departments come as a flat list in which a unit names its parent, and
 * subtrees, breadcrumbs and head counts are derived from it on request. Department handlers start
 * by finding the company that the request is about, then filter its members and units. Lists of
 * people that begin with ids, as for outsiders and groups, are resolved one id at a time instead.
 */
import type { Member } from '../account/people'
import { isOutsider, outsiders, topLevel, type OrganisationUnit } from '../company/organisation'
import { asMet, memberIn, membersIn, unitsOf } from '../company/posts'
import { ownTenant, tenantOf } from '../company/tenantOf'
import type { Call } from '../http/call'
import type { Routes } from '../http/routes'
import { person, personPage } from './colleagues'

/**
 * Undefined for an unknown id, which pathTo takes as the sign that it has reached the company.
 */
const unitIn = (units: OrganisationUnit[], id: number) => units.find(unit => unit.id === id)

/** The company for which the member asks: who belongs to it, and its departments. */
function asked(call: Call) {
  const { people } = call.backend
  const tenant = tenantOf(call)
  // Undefined if the member has no space in that company, so users of space must allow for it.
  const space = people.spacesOf(call.member).find(own => own.tenant === tenant)
  return { space, members: membersIn(people, tenant), units: unitsOf(tenant) }
}

/**
 * A member belongs through his own department or through the unit's staff list, and so may work in
 * several units at once.
 */
const worksIn = ({ id, staff = [] }: OrganisationUnit, member: Member) =>
  member.department === id || staff.includes(member.id)

/** With all that lies below it. */
function countOf(units: OrganisationUnit[], unit: OrganisationUnit, members: Member[]): number {
  // Goes down level by level and ends only because the parent links form no loop; a unit placed
  // below itself would recurse without end.
  const below = (id: number): OrganisationUnit[] =>
    units.filter(({ parent }) => parent === id).flatMap(child => [child, ...below(child.id)])
  const whole = [unit, ...below(unit.id)]
  // Counts people, not posts. With three members in a unit and two in its child, one of them in
  // both, the result is 4.
  return members.filter(member => whole.some(part => worksIn(part, member))).length
}

/** From the company down to the department. */
function pathTo(
  units: OrganisationUnit[],
  unit: OrganisationUnit | undefined,
  company: string,
): { deptId: number; deptName: string }[] {
  // End of the climb: above the outermost unit there is only the company, which therefore opens
  // every path. A team within a department gives company, department, team.
  if (!unit) return [{ deptId: topLevel, deptName: company }]
  const above = pathTo(units, unitIn(units, unit.parent), company)
  return [...above, { deptId: unit.id, deptName: unit.name }]
}

/** The names of the departments in which a member works for the company, the outermost first. */
export function departmentsOf(tenant: string, member: Member): string[] {
  const units = unitsOf(tenant)
  // The department is read from the member's post in this very company. The company's own name is
  // left blank because the next line cuts that first step off; without a known department the
  // result is an empty list.
  const path = pathTo(units, unitIn(units, memberIn(tenant, member).department), '')
  return path.slice(1).map(({ deptName }) => deptName)
}

/** The department of the member's own post, and those in which he has another. */
function ownUnits(call: Call) {
  const { members, units } = asked(call)
  const member = members.find(({ id }) => id === call.member)
  // A unit that lists him as staff counts only if it is marked part-time. isMain is 1 for his own
  // department and 0 for the rest; somebody outside the company gets no units.
  return member
    ? units
        .filter(unit => unit.id === member.department || (unit.isPartTime && worksIn(unit, member)))
        .map(unit => ({ ...unit, isMain: Number(unit.id === member.department) }))
    : []
}

/**
 * Gives a list of one or none, so that flatMap drops ids without an account. The id goes out
 * without its ipa_ prefix.
 */
const agent = (call: Call, id: string) => {
  const account = call.backend.accounts.get(id)
  return account
    ? [
        {
          vltUserId: id.replace('ipa_', ''),
          memberId: '',
          avatar: account.photo,
          name: account.name,
          extendName: account.description,
          isPrincipal: 0,
        },
      ]
    : []
}

const agentPage = (call: Call, ids: string[]) => ({
  dataList: call.page(ids).flatMap(id => agent(call, id)),
  total: ids.length,
})

/**
 * Keeps the order of the ids and leaves out those that belong to nobody.
 */
const named = (call: Call, ids: number[]) =>
  ids.flatMap(id => {
    const member = call.backend.people.get(id)
    return member ? [person(asMet(call, member))] : []
  })

/** What the portal calls the roles in a group. */
const statuses = { owner: 2, admin: 3, member: 1, none: 1 }
/**
 * The status numbers do not follow standing, so the place in this list does: owner (2) ranks 0,
 * admin (3) ranks 1 and everybody else (1) ranks 2.
 */
const rank = ({ status }: { status: number }) => [2, 3, 1].indexOf(status)

export const organisationRoutes: Routes = {
  'GET /contacts/dept/pc/list': call => {
    const { space, members, units } = asked(call)
    // A parentId that is missing, 0 or not a number falls back to the top level.
    const parent = Number(call.text('parentId')) || topLevel
    const own = ownUnits(call)
    const found = units.filter(unit => unit.parent === parent)
    // Cut to the page first, so the costly count over the subtree runs only for units that are
    // shown; total still covers all that were found.
    const content = call.page(found).map(unit => ({
      deptId: unit.id,
      name: unit.name,
      shortName: unit.shortName ?? '',
      isMyDept: own.some(({ id }) => id === unit.id),
      isMyOrg: false,
      isMain: own.find(({ id }) => id === unit.id)?.isMain ?? 0,
      orgType: 2,
      deptMemberNum: countOf(units, unit, members),
      hasSub: units.some(child => child.parent === unit.id),
      parentId: parent,
    }))
    const breadCrumbs =
      call.text('breadcrumbs') === '1' ? pathTo(units, unitIn(units, parent), space?.shortName ?? '') : []
    return { content, total: found.length, breadCrumbs }
  },
  'GET /contacts/dept/web/getMyDept': call => ({
    content: ownUnits(call).map(({ id, name, isMain }) => ({ deptId: id, name, isMain })),
  }),
  'GET /contacts/dept/pc/search': call => {
    const { space, units } = asked(call)
    // Searches the units of all levels. The parent's name tells results apart, and for an
    // outermost department the company's name takes its place.
    const found = units.filter(({ name }) => name.includes(call.text('keywords')))
    return {
      contactsDeptInfoList: found.map(({ id, name, parent }) => ({
        deptId: String(id),
        name,
        orgType: 2,
        parentOrgName: unitIn(units, parent)?.name ?? space?.name,
      })),
    }
  },
  'GET /contacts/user/pc/countByDeptIds': call => {
    const { members, units } = asked(call)
    // Turns 12,15 into two numbers. Ids without a unit get no key in the answer, not a 0.
    const ids = call.text('deptIds').split(',').map(Number)
    return Object.fromEntries(
      units.filter(({ id }) => ids.includes(id)).map(unit => [unit.id, countOf(units, unit, members)]),
    )
  },
  'GET /contacts/user/pc/list': call => {
    const { members, units } = asked(call)
    const unit = unitIn(units, Number(call.text('deptId')))
    if (!unit) return personPage(call, [])
    const { heads = [], isPartTime = false } = unit
    const isHead = ({ id }: Member) => heads.includes(id)
    const found = members.filter(member => worksIn(unit, member))
    // Heads are moved to the front before paging, so they open the first page; within both parts
    // the order stays. isMainJob depends on the kind of unit, not on the person.
    return personPage(
      call,
      [...found.filter(isHead), ...found.filter(member => !isHead(member))].map(member => ({
        ...person(member),
        deptName: unit.name,
        isMainJob: Number(!isPartTime),
        isPrincipal: Number(isHead(member)),
      })),
    )
  },
  'GET /contacts/user/pc/unAllocationDept': call => {
    const { members, units } = asked(call)
    // Left over are those whose department matches no unit and whom no staff list names.
    const unplaced = members.filter(member => !units.some(unit => worksIn(unit, member)))
    return personPage(call, unplaced.map(person))
  },

  'POST /contacts/pc/ipauser/getList': call =>
    agentPage(call, unitIn(asked(call).units, Number(call.text('deptId')))?.agents ?? []),
  /** Those that work for the whole company. */
  'POST /contacts/pc/ipauser/unAllocationDept': call => {
    // Agents are assigned to units of the own company only, so what no unit there claims works for
    // the whole company. Other companies get an empty list.
    const placed = new Set(unitsOf(ownTenant).flatMap(({ agents = [] }) => agents))
    const agents = call.backend.accounts.all().filter(({ id }) => id.startsWith('ipa_') && !placed.has(id))
    return agentPage(call, tenantOf(call) === ownTenant ? agents.map(({ id }) => id) : [])
  },

  'GET /contacts/pc/group/getMyInfo': call => ({ outerUserFlag: isOutsider(call.member) }),
  'GET /contacts/outUser/web/isOutManager': call => ({
    isManager: outsiders.managers.includes(call.member) ? '1' : '0',
  }),
  'GET /contacts/outUser/web/queryUserTypes': () => ({
    dataList: outsiders.kinds.map(({ members, ...kind }) => ({ ...kind, count: members.length })),
    showCount: '1',
  }),
  'GET /contacts/outUser/web/queryUsersByType': call => {
    const kind = outsiders.kinds.find(({ cateId }) => cateId === call.text('userType'))
    return call.page(named(call, kind?.members ?? []))
  },
  'POST /contacts/candidate/mobile/outer/usertype': () => ({
    dataList: outsiders.kinds.map(({ cateId, cateName }) => ({ cateId, cateName })),
  }),
  'GET /contacts/candidate/mobile/outer/users': call =>
    named(call, outsiders.kinds.find(({ cateId }) => cateId === call.text('userType'))?.members ?? []),
  'POST /contacts/outuser/pc/rule/outerInner/getStaffList': call => {
    // Only outsiders have contacts assigned to them; for anybody else the list is empty.
    const list = isOutsider(call.member) ? named(call, outsiders.contacts) : []
    return { list: call.page(list), total: list.length }
  },

  'GET /contacts/group/pc/getStaffList': call => {
    const { groups } = call.backend.messenger
    const group = groups.byGid(Number(call.text('groupId')))
    // A group that does not exist and one to which the caller does not belong get the same empty
    // answer. The messenger keeps member ids as text, hence the conversions here and below.
    if (!group || !groups.memberOf(group.id, String(call.member))) return []
    // A group member who is not found among the people ends up with a status alone; the filter on
    // memberId drops him.
    const members = groups
      .members(group.id)
      .map(({ member, affiliation }) => ({
        ...named(call, [Number(member)])[0],
        status: statuses[affiliation],
      }))
      .filter(({ memberId }) => memberId)
    // Sorted before paging so that owner and admins come first over all pages. The sort is stable,
    // so members of equal rank keep the order of the group.
    return call.page(members.toSorted((one, other) => rank(one) - rank(other)))
  },
}
