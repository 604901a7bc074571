import { fieldCipher } from '../account/keys'
import { type Member } from '../account/people'
import { type Call } from '../http/call'
import { Refusal } from '../http/reply'
import { type Routes, portal } from '../http/routes'
import { colleagues, person, personPage } from './colleagues'
import { organisationRoutes } from './organisation'

/** Personal data travels sealed with the key that the request brings along. */
function sealed(call: Call, data: object) {
  const header = call.received.headers.aeskey
  if (typeof header !== 'string') throw new Refusal(400, '缺少加密参数')
  return fieldCipher(call.backend.keys.contacts, header).encrypt(JSON.stringify(data))
}

function named(call: Call): Member {
  const id = call.text('memberId') || call.text('vltUserId').replace(/^u/, '')
  const member = colleagues(call).find(candidate => String(candidate.id) === id)
  if (!member) throw new Refusal(404, '用户不存在')
  return member
}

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
  'GET /contacts/user/pc/getTenantList': call => {
    const { people } = call.backend
    const own = new Set(people.spacesOf(call.member).map(({ id }) => id))
    return people
      .spacesOf(named(call).id)
      .filter(({ id }) => own.has(id))
      .map(({ id, name, tenant }) => ({ qzId: id, tenantName: name, ytenantId: tenant }))
  },
  'GET /contacts/user/pc/info': call => {
    const member = named(call)
    const row = (name: string, title: string, value: string) => ({ name, title, value, canClick: false })
    const follows = call.backend.records.list(call.member, 'follow')
    return sealed(call, {
      staffInfo: {
        ...person(member),
        sex: 0,
        visible: true,
        information: [
          row('dept', '部门', member.departmentName),
          row('duty', '职务', member.title),
          row('work_mobile', '手机', member.mobile),
          row('email', '邮箱', member.email),
        ],
      },
      digitalStaffInfo: null,
      isEspecialFollow: follows.some(({ memberId }) => memberId === member.id),
      haveContactsAuthority: true,
      showSchedule: false,
    })
  },
  'GET /contacts/user/pc/viewFullMobile': call => sealed(call, { fullMobile: named(call).mobile }),
  'GET /contacts/user/pc/viewFullMobilePermission': () => ({
    alertFlag: false,
    msg: '',
    viewPermissionType: 1,
  }),
  'GET /contacts/power/pc/details': () => ({ editInfo: false }),

  'GET /contacts/user/pc/listByVltUserId': call => personPage(call, []),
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
export const contacts = portal('/sorrel-ec-contacts', routes, organisationRoutes)
