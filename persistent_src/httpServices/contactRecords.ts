import type { Id, PersonEntry } from './requestParts'

/** What the service keeps of a group besides the group chat itself. */
export interface GroupBusinessInfo {
  imGroupId: string
  gid: Id
  groupType: number | string
  groupLabelId?: string
  qzId: Id
  ytenantId: string
  businessId?: string
  superFlag?: boolean | number
  /** When it last changed, epoch milliseconds. */
  businessts?: number
}

export interface GroupLabel {
  id: string
  categoryCode: string
  labelName: string
}

export interface DigitalUser {
  staffId: string
  isPermission: boolean | number
  name: string
  avatar: string
}

/** Who may write to the company's leaders, and add them as friends. */
export interface ExecutiveRules {
  sendMsgUserIds?: string[]
  sendMsgMemberIds?: string[]
  addFriendUserIds?: string[]
  addFriendMemberIds?: string[]
}

export interface OwnSpace {
  qzId: Id
  ytenantId: string
  name: string
}

export interface MemberTenant {
  qzId: Id
  tenantName: string
  ytenantId: string
}

/** One member; without a member id, by the id of the unified identity. */
export interface MemberQuery {
  tenantId?: string
  vltUserId?: string
  memberId?: string
}

/** A line of a name card. */
export interface InformationRow {
  name: string
  title?: string
  value?: unknown
  canClick?: boolean
}

export interface StaffInfo {
  memberId: Id
  vltUserId?: string
  userName?: string
  name?: string
  avatar?: string
  sex?: number
  /** Without it the details stay hidden. */
  visible?: boolean
  /** 0 a person, 1 and 2 agents. */
  isDigitalStaff?: number
  information?: InformationRow[]
  workMobile?: string
  maskMobileFlag?: boolean | number
}

export interface DigitalStaffInfo {
  staffId: string
  digitalCode: string
  name?: string
  description?: string
  labelName?: string
  deptName?: string
  adminName?: string
  adminId?: Id
  memberId?: Id
  digitalChildListSize?: number
  isCommonDigital?: number
  isFirst?: boolean | number
}

export interface MemberInfo {
  staffInfo?: StaffInfo
  digitalStaffInfo?: DigitalStaffInfo
  isEspecialFollow?: boolean | number
  haveContactsAuthority?: boolean
  showSchedule?: boolean
}

export interface MobilePermission {
  /** "0" shows the number without asking. */
  alertFlag: string
  msg?: string
  /** "3" forbids it. */
  viewPermissionType?: string
}

/** A colleague in a list of the organisation; `extendName` is the post. */
export interface Colleague {
  memberId: Id
  vltUserId: string
  avatar?: string
  name?: string
  userName?: string
  extendName?: string
  deptName?: string
  orgName?: string
  /** 0 in a department where the person has a part-time post. */
  isMainJob?: number
  isPrincipal?: number
  /** Agents alone: the user may talk to it. */
  hasAuth?: boolean | number
}

export interface ColleaguePage {
  contactsUserInfoList?: Colleague[]
  total?: number
}

export interface AgentPage {
  dataList?: Colleague[]
  total?: number
}

export interface Department {
  deptId: Id
  name: string
  shortName?: string
  isMyDept?: boolean
  isMyOrg?: boolean
  isMain?: number | boolean
  orgType?: number
  parentOrgName?: string
}

export interface DepartmentPage {
  content?: Department[]
  total?: number
  breadCrumbs?: { deptId: Id; deptName: string }[]
}

export interface OuterType {
  cateId: string
  cateName: string
  count?: number
}

export interface InternalGroup {
  imGroupId: string
  groupName: string
  memberNum: number
  labelId?: string
  superFlag?: boolean | number
}

export interface GroupStaff extends PersonEntry {
  /** 2 owner, 3 administrator, 1 member. */
  status: number
  isDigitalStaff?: number
}

export interface GroupDetails {
  /** Epoch seconds. */
  createdTime?: number
  description?: string
  groupName?: string
  groupLogo?: string
  maxNum?: number
  /** 0: new members need an approval. */
  grade?: number
  pub?: number
  creator?: string
}
