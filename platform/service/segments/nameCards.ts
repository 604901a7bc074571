/*
 * Answers the requests behind a contact card. The id in a request may name an agent or a
 * colleague; agents are tried first, and the matching card is built from the accounts or the
 * people in the backend. Reporting lines are worked out from the heads of the departments, and one
 * function decides them both for the superior that a card shows and for the subordinates that it
 * counts. The main card leaves encrypted under the key in the request's header.
 */
import { isTenantAssistant, staffIdOf } from '#common/ids'
import { fieldCipher } from '../account/keys'
import type { Member } from '../account/people'
import { assistantId } from '../company/conversations'
import { asMet, membersIn, metIn, unitsOf } from '../company/posts'
import { ownTenant } from '../company/tenantOf'
import type { Call } from '../http/call'
import { Refusal, json } from '../http/reply'
import type { Routes } from '../http/routes'
import { ownAssistant } from './assistants'
import { person, personPage } from './colleagues'
import { commonIds } from './link/agents'
import { translatorFor } from '../pages/language'

/** Personal data travels sealed with the key that the request brings along. */
function sealed(call: Call, data: object) {
  // Node gives header names in lower case, and a value may be missing or a list; only a single
  // string goes on to the cipher.
  const header = call.received.headers.aeskey
  if (typeof header !== 'string') throw new Refusal(400, '缺少加密参数')
  return fieldCipher(call.backend.keys.contacts, header).encrypt(JSON.stringify(data))
}

/**
 * Members whose card carries sex 2; an id that is not listed here gets 1.
 */
const women = [2005, 2007, 3001, 3003, 3005, 3007, 4002, 4004, 4006]

const headOfCompany = (tenant: string) => (tenant === ownTenant ? 4001 : 3001)

/** The head of the department; above the heads stands that of the company. */
function superiorOf(tenant: string, { id, department }: Member): number | undefined {
  // Only the first of the heads counts as superior. With 4001 over the company, a department
  // headed by 4002 gives 4002 for its members and 4001 for 4002 himself; a department without a
  // head gives 4001 too.
  const head = unitsOf(tenant).find(unit => unit.id === department)?.heads?.[0]
  // This has to come before the fallback below, or the head of the company would become his own
  // superior and be counted among his own subordinates.
  if (id === headOfCompany(tenant)) return undefined
  return head === undefined || head === id ? headOfCompany(tenant) : head
}
const companyOf = (call: Call, { id }: Member) => metIn(call, id)?.tenant ?? ownTenant
function subordinatesOf(call: Call, member: Member) {
  const tenant = companyOf(call, member)
  // Reporting lines are not stored, so the superior of each member of the company is worked out
  // and compared. A change to superiorOf changes this list as well.
  return membersIn(call.backend.people, tenant).filter(one => superiorOf(tenant, one) === member.id)
}

interface Agent {
  staffId: string
  name: string
  photo: string
  description: string
  /** The user may talk to it. */
  hasAuth: number
  /** 2 for an assistant, which has a conversation of its own kind. */
  isDigitalStaff?: number
}

/** One of them works for the staff department alone. */
const reserved: Agent = {
  staffId: '8900',
  name: '薪酬核算助手',
  photo: '',
  description: '核对考勤与薪资，只为人事部门工作',
  hasAuth: 0,
}

/**
 * The reserved agent is appended by hand with hasAuth 0, while those from the accounts get 1.
 */
const agentsOf = (call: Call): Agent[] => [
  ...call.backend.accounts
    .all()
    .filter(({ id }) => isTenantAssistant(id))
    .map(account => ({ ...account, staffId: staffIdOf(account.id), hasAuth: 1 })),
  reserved,
]
const leader = staffIdOf(assistantId)

function assistantOf(call: Call): Agent {
  const { id: staffId, name, avatar: photo } = ownAssistant(call)
  return {
    staffId,
    name,
    photo,
    description: translatorFor(call)('提醒当天的日程，帮忙约会议'),
    hasAuth: 1,
    isDigitalStaff: 2,
  }
}

/**
 * memberId goes first and is taken as it is; only vltUserId loses a leading u, so u2004 becomes
 * 2004. The result is text, which is why numeric ids are converted before they are compared with
 * it.
 */
const idIn = (call: Call) => call.text('memberId') || call.text('vltUserId').replace(/^u/, '')
/**
 * Undefined means that the id names no agent, and callers then treat it as a person's.
 */
const agentIn = (call: Call) =>
  [...agentsOf(call), assistantOf(call)].find(({ staffId }) => staffId === idIn(call))

/**
 * Searches only the colleagues of the caller, so an id outside that circle is refused with 404
 * just like one that does not exist.
 */
function named(call: Call): Member {
  const member = call.backend.people.colleaguesOf(call.member).find(({ id }) => String(id) === idIn(call))
  if (!member) throw new Refusal(404, '用户不存在')
  return asMet(call, member)
}

/**
 * Keeps the first three and the last four characters: 13812345678 becomes 138****5678.
 */
const masked = (mobile: string) => `${mobile.slice(0, 3)}****${mobile.slice(-4)}`

/** What a card says of somebody. */
export function informationOf(call: Call, member: Member) {
  const t = translatorFor(call)
  const tenant = companyOf(call, member)
  // Stays undefined when there is no superior, as for the head of the company; the entry below is
  // then dropped.
  const superior = call.backend.people.get(superiorOf(tenant, member) ?? '')
  const staff = subordinatesOf(call, member).length
  // Further posts are found through the staff lists of part-time units; the main post is the
  // member's own department and is listed apart.
  const posts = unitsOf(tenant).filter(
    ({ isPartTime, staff: there = [] }) => isPartTime && there.includes(member.id),
  )
  const department = { id: member.department, name: member.departmentName, canClick: true }
  // Values differ in shape: plain text, a number, an object with a name, or for part-time posts a
  // list of pairs without a title of its own. Conditional entries leave undefined or false behind,
  // and the filter removes exactly these. That is why the counts are compared with 0: a bare 0
  // would stay in the list.
  return [
    { name: 'main_dept_name', title: t('部门'), value: department },
    { name: 'duty', title: t('职务'), value: member.title },
    { name: 'work_mobile', title: t('手机'), value: masked(member.mobile) },
    { name: 'work_email', title: t('邮箱'), value: member.email },
    superior && {
      name: 'superior_info',
      title: t('直属上级'),
      value: { id: `u${superior.id}`, memberId: superior.id, name: superior.name, canClick: true },
    },
    staff > 0 && { name: 'subordinate_count', title: t('下属'), value: staff },
    posts.length > 0 && {
      name: 'parttime',
      value: posts.map(({ id, name }) => [
        { name: 'parttime_dept', title: t('兼职部门'), value: { id, name } },
        { name: 'parttime_duty', title: t('兼职职务'), value: t('项目成员') },
      ]),
    },
  ].filter(entry => entry !== undefined && entry !== false)
}

function personInfo(call: Call) {
  const member = named(call)
  // These are the records of the caller, not of the person shown: the star on the card says whom
  // the caller follows.
  const follows = call.backend.records.list(call.member, 'follow')
  return {
    staffInfo: {
      ...person(member),
      sex: women.includes(member.id) ? 2 : 1,
      visible: true,
      workMobile: masked(member.mobile),
      maskMobileFlag: 1,
      information: informationOf(call, member),
    },
    digitalStaffInfo: null,
    isEspecialFollow: follows.some(({ memberId }) => memberId === member.id),
    haveContactsAuthority: true,
    showSchedule: true,
  }
}

/**
 * An agent that brings no isDigitalStaff gets 1; the caller's own assistant brings 2.
 */
function agentInfo(call: Call, { staffId, name, photo, description, isDigitalStaff = 1 }: Agent) {
  // Member 2004 stands as administrator on the card of every agent, so he must exist or no such
  // card can be built.
  const admin = call.backend.people.get(2004)!
  return {
    staffInfo: {
      memberId: staffId,
      vltUserId: staffId,
      userName: name,
      name,
      avatar: photo,
      visible: true,
      isDigitalStaff,
    },
    digitalStaffInfo: {
      staffId,
      digitalCode: staffId,
      name,
      description,
      labelName: '办公效率',
      deptName: admin.departmentName,
      adminName: admin.name,
      adminId: `u${admin.id}`,
      memberId: admin.id,
      digitalChildListSize: staffId === leader ? agentsOf(call).length - 1 : 0,
      isCommonDigital: Number(commonIds(call).includes(staffId)),
      ...(staffId === leader && { isFirst: 1 }),
    },
    haveContactsAuthority: true,
  }
}

/**
 * Lets numbers match whatever their spacing: 138-1234 5678 becomes 13812345678. A country code
 * stays in and still makes a difference.
 */
const digits = (text: string) => text.replace(/\D/g, '')

const mayViewMobile = {
  alertFlag: '1',
  msg: '查看完整号码会留下记录，请只用于工作。',
  viewPermissionType: '1',
}

export const nameCardRoutes: Routes = {
  'GET /contacts/user/pc/getTenantList': call => {
    const { people } = call.backend
    const own = people.spacesOf(call.member)
    // The agent check must come first, since named refuses an id that is not a colleague's. An
    // agent is shown in the first of the caller's spaces only.
    const theirs = agentIn(call) ? own.slice(0, 1) : people.spacesOf(named(call).id)
    // Keeps what both share: a caller in spaces 1 and 2 sees only 2 for a colleague in 2 and 3.
    return theirs
      .filter(({ id }) => own.some(space => space.id === id))
      .map(({ id, name, tenant }) => ({ qzId: id, tenantName: name, ytenantId: tenant }))
  },
  'GET /contacts/user/pc/info': call => {
    const agent = agentIn(call)
    return sealed(call, agent ? agentInfo(call, agent) : personInfo(call))
  },
  'GET /contacts/user/pc/viewFullMobile': call => sealed(call, { fullMobile: named(call).mobile }),
  'GET /contacts/user/pc/viewFullMobilePermission': () => mayViewMobile,
  // the assistant's cards read plain replies of the mobile client's kind
  'GET /contacts/user/mobile/viewFullMobile': call =>
    json({ code: 200, data: { fullMobile: named(call).mobile } }),
  'GET /contacts/user/mobile/viewFullMobilePermission': () => json({ code: 200, data: mayViewMobile }),
  'GET /contacts/power/pc/details': () => ({ editInfo: true }),
  'GET /contacts/user/pc/lowFrequencyInfo': ({ backend }) => ({
    pcUrl: `${backend.url}/sorrel-ec-schedule/zul-wh/schedule/busy.html`,
  }),
  'GET /contacts/user/pc/listByVltUserId': call =>
    personPage(call, subordinatesOf(call, named(call)).map(person)),
  'POST /contacts/pc/ipauser/getSubIpaStaff': call => {
    // The leader is left out of its own list. An empty keyWord is contained in every name and so
    // filters nothing.
    const isSub = ({ staffId, name }: Agent) => staffId !== leader && name.includes(call.text('keyWord'))
    // Only the leader has agents below it; any other code gets an empty list with total 0.
    const found = call.text('digitalCode') === leader ? agentsOf(call).filter(isSub) : []
    const dataList = call.page(found).map(({ staffId, photo, name, description, hasAuth }) => ({
      vltUserId: staffId,
      memberId: staffId,
      avatar: photo,
      name,
      extendName: description,
      isPrincipal: 0,
      hasAuth,
    }))
    return { dataList, total: found.length }
  },
  /** Also people with whom the member shares no space. */
  'POST /contacts/pc/friend/queryByMobileOrEmail': call => {
    // A mobile number with at least one digit decides alone; the email is looked at only without
    // one.
    const [mobile, email] = [digits(call.text('mobiles')), call.text('email').toLowerCase()]
    return call.backend.people
      .all()
      .filter(member => (mobile ? digits(member.mobile) === mobile : member.email === email))
      .map(({ id }) => ({ memberId: id }))
  },
}
