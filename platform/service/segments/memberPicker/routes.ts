/*
 * Gives members a page for picking people and groups, and the JSON to fill it. The choice answer
 * gathers spaces with their members, groups, agents, recent chats and friends from the backend
 * stores in one pass, reducing people to one shape through describe. Nothing is kept between
 * calls, so each answer reflects the stores as they are then.
 */
import { toPinyin } from '#common/pinyin'
import type { Member } from '../../account/people'
import { membersIn } from '../../company/posts'
import type { Call } from '../../http/call'
import { html } from '../../http/reply'
import { type Routes, open } from '../../http/routes'
import { departmentsOf } from '../organisation'
import { pickerDocument } from './document'

/** As he is read, and by the first letters. */
function spellingOf(name: string) {
  // If toPinyin gives "zhang san", the result is "zhangsan zs", so both the full spelling and the
  // initials can be found in one string.
  const syllables = toPinyin(name, { surname: true }).split(' ')
  return `${syllables.join('')} ${syllables.map(syllable => syllable.charAt(0)).join('')}`
}

const describe = ({ id, name, photo: avatar, title }: Member) => ({
  memberId: String(id),
  vltUserId: `u${id}`,
  name,
  spelling: spellingOf(name),
  avatar,
  title,
})

/** Everybody and everything that the member may pick, in one answer: the page searches and walks through it by itself. */
function choice(call: Call) {
  const { people, messenger, accounts, friendships } = call.backend
  const me = String(call.member)
  // An id with no person behind it becomes an empty array and vanishes, so the result may be
  // shorter than the ids given.
  const known = (ids: string[]) => ids.flatMap(id => people.get(id) ?? []).map(describe)
  const spaces = people.spacesOf(call.member).map(({ tenant, shortName }) => ({
    tenant,
    name: shortName,
    members: membersIn(people, tenant).map(member => ({
      ...describe(member),
      deptName: member.departmentName,
      deptPath: departmentsOf(tenant, member),
    })),
  }))
  // A group counts as internal only if it belongs to a space and its id does not start with
  // "cooperation".
  const groups = messenger.groups.of(me).map(({ id, gid, name, photo, space }) => ({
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
  // Starting from 0 takes in the whole history; group chats, removed chats and a chat with oneself
  // are then dropped.
  const recent = messenger.chats
    .changedSince(me, 0)
    .filter(({ type, removed }) => type === 'chat' && !removed)
    .map(chat => messenger.chats.peerOf(chat, me))
    .filter(id => id !== me)
  return {
    member: me,
    spaces,
    groups,
    agents,
    recent: known(recent),
    friends: known(friendships.friendsOf(me)),
  }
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
