import { type Member } from '../account/people'
import { type Routes, portal } from '../http/routes'
import { colleagues, person, personPage } from './colleagues'
import { nameCardRoutes } from './nameCards'
import { organisationRoutes } from './organisation'

const matches = (member: Member, keyword: string) =>
  [member.name, member.code, member.mobile, member.email].some(text => text.includes(keyword))

const routes: Routes = {
  'GET /contacts/pConfig/pc/config': call =>
    call.backend.people
      .spacesOf(call.member)
      .map(({ id, tenant, shortName }) => ({ qzId: id, ytenantId: tenant, name: shortName })),
  'GET /contacts/web/global/config': () => ({
    showLongDept: false,
    showOrgNumber: true,
    memberFirstInSelectMember: false,
  }),
  'GET /contacts/contactRule/web/rule/topLeader/allConf': () => ({
    sendMsgUserIds: [],
    sendMsgMemberIds: [],
    addFriendUserIds: [],
    addFriendMemberIds: [],
  }),
  'GET /contacts/pcUser/pc/search': call =>
    personPage(
      call,
      colleagues(call)
        .filter(member => matches(member, call.text('keywords')))
        .map(person),
    ).contactsUserInfoList,
  'GET /contacts/user/pc/getRecentUser': call => {
    const { chats } = call.backend.messenger
    const reader = String(call.member)
    return chats
      .changedSince(reader, 0)
      .filter(({ type }) => type === 'chat')
      .flatMap(chat => call.backend.people.get(chats.peerOf(chat, reader)) ?? [])
      .slice(0, 20)
      .map(person)
  },
}

/** The company's people, as far as they share a space with the one who asks. */
export const contacts = portal('/sorrel-ec-contacts', routes, organisationRoutes, nameCardRoutes)
