import { membersIn } from '../../company/posts'
import type { Call } from '../../http/call'
import { html } from '../../http/reply'
import { type Routes, open } from '../../http/routes'
import { departmentsOf } from '../organisation'
import { pickerDocument } from './document'

/** Everybody and everything that the member may pick, in one answer: the page searches and walks through it by itself. */
function choice(call: Call) {
  const { people, messenger, accounts } = call.backend
  const spaces = people.spacesOf(call.member).map(({ tenant, shortName }) => ({
    tenant,
    name: shortName,
    members: membersIn(people, tenant).map(member => ({
      memberId: String(member.id),
      vltUserId: `u${member.id}`,
      name: member.name,
      avatar: member.photo,
      title: member.title,
      deptName: member.departmentName,
      deptPath: departmentsOf(tenant, member),
    })),
  }))
  const groups = messenger.groups.of(String(call.member)).map(({ id, gid, name, photo, space }) => ({
    imGroupId: id,
    gid,
    name,
    photo,
    isInternal: space !== null && !id.startsWith('cooperation'),
    memberIds: messenger.groups.memberIds(id),
  }))
  const agents = accounts
    .all()
    .filter(({ id }) => id.startsWith('ipa_'))
    .map(({ id, name, photo }) => ({ id, name, photo }))
  return { member: String(call.member), spaces, groups, agents }
}

/** The others in the member's company. */
const colleagues = ({ backend, member, session }: Call) =>
  backend.people
    .all()
    .filter(
      ({ id }) => id !== member && backend.people.spacesOf(id).some(space => space.id === session.space),
    )
    .map(({ id, name, photo, title }) => ({ id, name, photo, title }))

/** The page in which members pick people and groups. */
export const memberPickerRoutes: Routes = {
  'GET /zul-wh/zeq-bridge/select-member.html': open(() => html(pickerDocument())),
  'GET /zul-wh/zeq-bridge/choice': choice,
  'GET /zul-wh/zeq-bridge/colleagues': colleagues,
}
