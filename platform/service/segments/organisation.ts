import type { Member } from '../account/people'
import { isOutsider, outsiders, topLevel, type OrganisationUnit, units } from '../company/organisation'
import { spaces } from '../company/people'
import type { Call } from '../http/call'
import type { Routes } from '../http/routes'
import { person, personPage } from './colleagues'

const unitOf = (id: number) => units.find(unit => unit.id === id)

/** The space of the request's tenant. The first alone is built in departments. */
function asked(call: Call) {
  const { people } = call.backend
  const own = people.spacesOf(call.member)
  const tenant = call.received.headers.tenantid
  const space = own.find(candidate => candidate.tenant === tenant) ?? own[0]
  const members = people.all().filter(({ id }) => people.spacesOf(id).some(entry => entry.id === space?.id))
  return { space, members, hasUnits: space?.id === spaces[0]?.id }
}

const worksIn = ({ id, staff = [] }: OrganisationUnit, member: Member) =>
  member.department === id || staff.includes(member.id)

/** With all that lies below it. */
function countOf(unit: OrganisationUnit, members: Member[]): number {
  const below = (id: number): OrganisationUnit[] =>
    units.filter(({ parent }) => parent === id).flatMap(child => [child, ...below(child.id)])
  const whole = [unit, ...below(unit.id)]
  return members.filter(member => whole.some(part => worksIn(part, member))).length
}

/** From the company down to the department. */
function pathTo(unit: OrganisationUnit | undefined, company: string): { deptId: number; deptName: string }[] {
  if (!unit) return [{ deptId: topLevel, deptName: company }]
  return [...pathTo(unitOf(unit.parent), company), { deptId: unit.id, deptName: unit.name }]
}

/** The names of the departments in which a member works, the outermost first. */
export const departmentsOf = ({ department }: Member): string[] =>
  pathTo(unitOf(department), '')
    .slice(1)
    .map(({ deptName }) => deptName)

/** The department of the member's own post, and those in which he has another. */
const ownUnits = (member: Member | undefined) =>
  member
    ? units
        .filter(unit => unit.id === member.department || (unit.isPartTime && worksIn(unit, member)))
        .map(unit => ({ ...unit, isMain: Number(unit.id === member.department) }))
    : []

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

const named = (call: Call, ids: number[]) =>
  ids.flatMap(id => {
    const member = call.backend.people.get(id)
    return member ? [person(member)] : []
  })

/** What the portal calls the roles in a group. */
const statuses = { owner: 2, admin: 3, member: 1, none: 1 }
const rank = ({ status }: { status: number }) => [2, 3, 1].indexOf(status)

export const organisationRoutes: Routes = {
  'GET /contacts/dept/pc/list': call => {
    const { space, members, hasUnits } = asked(call)
    const parent = Number(call.text('parentId')) || topLevel
    const own = ownUnits(call.backend.people.get(call.member))
    const found = hasUnits ? units.filter(unit => unit.parent === parent) : []
    const content = call.page(found).map(unit => ({
      deptId: unit.id,
      name: unit.name,
      shortName: unit.shortName ?? '',
      isMyDept: own.some(({ id }) => id === unit.id),
      isMyOrg: false,
      isMain: own.find(({ id }) => id === unit.id)?.isMain ?? 0,
      orgType: 2,
      deptMemberNum: countOf(unit, members),
      hasSub: units.some(child => child.parent === unit.id),
      parentId: parent,
    }))
    const breadCrumbs = call.text('breadcrumbs') === '1' ? pathTo(unitOf(parent), space?.shortName ?? '') : []
    return { content, total: found.length, breadCrumbs }
  },
  'GET /contacts/dept/web/getMyDept': call => ({
    content: (asked(call).hasUnits ? ownUnits(call.backend.people.get(call.member)) : []).map(
      ({ id, name, isMain }) => ({ deptId: id, name, isMain }),
    ),
  }),
  'GET /contacts/dept/pc/search': call => ({
    contactsDeptInfoList: units
      .filter(({ name }) => name.includes(call.text('keywords')))
      .map(({ id, name, parent }) => ({
        deptId: String(id),
        name,
        orgType: 2,
        parentOrgName: unitOf(parent)?.name ?? asked(call).space?.name,
      })),
  }),
  'GET /contacts/user/pc/countByDeptIds': call => {
    const { members } = asked(call)
    const ids = call.text('deptIds').split(',').map(Number)
    return Object.fromEntries(
      units.filter(({ id }) => ids.includes(id)).map(unit => [unit.id, countOf(unit, members)]),
    )
  },
  'GET /contacts/user/pc/list': call => {
    const unit = unitOf(Number(call.text('deptId')))
    if (!unit) return personPage(call, [])
    const { heads = [], isPartTime = false } = unit
    const isHead = ({ id }: Member) => heads.includes(id)
    const found = asked(call).members.filter(member => worksIn(unit, member))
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
    const { members, hasUnits } = asked(call)
    return personPage(call, hasUnits ? [] : members.map(person))
  },

  'POST /contacts/pc/ipauser/getList': call =>
    agentPage(call, unitOf(Number(call.text('deptId')))?.agents ?? []),
  /** Those that work for the whole company. */
  'POST /contacts/pc/ipauser/unAllocationDept': call => {
    const placed = new Set(units.flatMap(({ agents = [] }) => agents))
    const agents = call.backend.accounts.all().filter(({ id }) => id.startsWith('ipa_') && !placed.has(id))
    return agentPage(call, asked(call).hasUnits ? agents.map(({ id }) => id) : [])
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
    const list = isOutsider(call.member) ? named(call, outsiders.contacts) : []
    return { list: call.page(list), total: list.length }
  },

  'GET /contacts/group/pc/getStaffList': call => {
    const { groups } = call.backend.messenger
    const group = groups.byGid(Number(call.text('groupId')))
    if (!group || !groups.memberOf(group.id, String(call.member))) return []
    const members = groups
      .members(group.id)
      .map(({ member, affiliation }) => ({
        ...named(call, [Number(member)])[0],
        status: statuses[affiliation],
      }))
      .filter(({ memberId }) => memberId)
    return call.page(members.toSorted((one, other) => rank(one) - rank(other)))
  },
}
